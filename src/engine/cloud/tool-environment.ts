// What a provider's tool finds around it: the person's environment without anything that names accounts, keys or projects of
// their own, since the tools believe these before any file.

const THEIRS = /^(AWS|CLOUDSDK|GOOGLE|GCLOUD|BOTO)_|^BASH_ENV$/; // a file that could set the others
/** How the tools start, and reach the network behind a company's proxy. */
const KEPT = /^(AWS_CA_BUNDLE|CLOUDSDK_(CORE_CUSTOM_CA_CERTS_FILE|PROXY_.*|(BQ_|GSUTIL_)?PYTHON(_.*)?))$/;

export const toolEnvironment = (env: Readonly<Record<string, string>>): Record<string, string> =>
  Object.fromEntries(Object.entries(env).filter(([name]) => !THEIRS.test(name) || KEPT.test(name)));
