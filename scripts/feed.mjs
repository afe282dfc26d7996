// What packages know of newer versions, and the signed word on the newest one, which lies beside them. Settings, all of them
// optional:
//
//   KEST_FEED          where the packages look for newer ones: the address of a folder on any web server
//   KEST_SIGNING_KEY   a file with the private key (`openssl genpkey -algorithm ed25519`), which signs the feed
//   KEST_UPDATE_KEYS   public keys that the packages trust beside that one's: raw, in base64, with blanks between them
//   KEST_SITE          the address of the documentation
import { createHash, createPublicKey, sign } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { root } from './setup.mjs';

const { env } = process;
const signingKey = env.KEST_SIGNING_KEY && readFileSync(env.KEST_SIGNING_KEY);
const publicKey = signingKey && Buffer.from(createPublicKey(signingKey).export({ format: 'jwk' }).x, 'base64url');
const keyId = (key) => createHash('sha256').update(key).digest('hex').slice(0, 8);

export const isSigned = Boolean(signingKey);
export const site = (env.KEST_SITE ?? '').replace(/\/+$/, '');
export const updateKeys = [
  publicKey,
  ...(env.KEST_UPDATE_KEYS ?? '').split(/\s+/).map((text) => Buffer.from(text, 'base64')),
]
  .filter((key) => key?.length)
  .map((key) => ({ id: keyId(key), publicKey: key.toString('base64') }));

/** Tells the program in this folder where to look. */
export function nameFeed(folder) {
  if (env.KEST_FEED) writeFileSync(join(folder, 'app-update.yml'), `url: ${env.KEST_FEED}\n`);
}

/** How the program itself reads a feed. */
async function reader() {
  const { build } = await import('esbuild');
  const parts = ['feed', 'parts', 'signature'].map((name) => `export * from './src/main/updates/${name}.ts';`);
  const stdin = { contents: parts.join('\n'), resolveDir: root };
  const { outputFiles } = await build({ stdin, bundle: true, format: 'esm', platform: 'node', write: false });
  return import(`data:text/javascript;base64,${Buffer.from(outputFiles[0].contents).toString('base64')}`);
}

/** Writes beside the files what the newest version is, signed: the program believes nothing else of the feed. */
export async function channel(files, version, { platform, arch } = process) {
  const [{ stringify }, { channelFile, partsOf, SIGNATURE_MARK, signedMessage }] = await Promise.all([
    import('yaml'),
    reader(),
  ]);
  const described = files.map((file) => {
    return { url: basename(file), sha512: createHash('sha512').update(readFileSync(file)).digest('base64') };
  });
  const image = files.find((file) => file.endsWith('.AppImage'));
  if (image) writeFileSync(`${image}.parts`, JSON.stringify(await partsOf(image)));
  const name = channelFile(platform, arch);
  const releaseNotes = readFileSync(join(root, 'packaging/notes.html'), 'utf8');
  const body = stringify({ version, files: described, releaseNotes });
  const signature = sign(null, signedMessage(name, body), signingKey).toString('base64');
  writeFileSync(join(dirname(files[0]), name), `${body}${SIGNATURE_MARK}ed25519 ${keyId(publicKey)} ${signature}\n`);
}
