import { expect, test } from 'vitest';
import { complaint, meaningOf, type Meaning } from './tool-words.ts';
import type { ToolName } from './tools.ts';

// as the tools print them
const sentences: [Meaning, ToolName, string][] = [
  ['loggedOut', 'gcloud', 'You do not currently have an active account selected.'],
  [
    'expired',
    'gcloud',
    "There was a problem refreshing your current auth tokens: ('invalid_grant: Token has been expired or revoked.', {'error': 'invalid_grant'})",
  ],
  ['expired', 'gcloud', 'Reauthentication failed. cannot prompt during non-interactive execution.'],
  [
    'unreachable',
    'gcloud',
    "HTTPSConnectionPool(host='oauth2.googleapis.com', port=443): Max retries exceeded with url: /token (Caused by ProxyError('Unable to connect to proxy', NewConnectionError('Connection refused')))",
  ],
  ['unreachable', 'gcloud', "HTTPSConnectionPool(host='reauth.googleapis.com', port=443): Max retries exceeded"],
  ['loggedOut', 'aws', 'Error loading SSO Token: Token for kestrun does not exist'],
  ['loggedOut', 'aws', 'Unable to locate credentials. You can configure credentials by running "aws configure".'],
  [
    'refused',
    'aws',
    'An error occurred (InvalidClientTokenId) when calling the GetCallerIdentity operation: The security token included in the request is invalid.',
  ],
  [
    'expired',
    'aws',
    'An error occurred (ExpiredToken) when calling the ListBuckets operation: The provided token has expired.',
  ],
  [
    'expired',
    'aws',
    'The SSO session associated with this profile has expired or is otherwise invalid. To refresh this SSO session run aws sso login with the corresponding profile.',
  ],
  ['expired', 'aws', 'Error when retrieving token from sso: Token has expired and refresh failed'],
  [
    'expired',
    'aws',
    'An error occurred (UnauthorizedException) when calling the ListAccounts operation: Session token not found or invalid',
  ],
  ['unreachable', 'aws', 'Could not connect to the endpoint URL: "https://sts.us-east-1.amazonaws.com/"'],
  ['unreachable', 'aws', 'Failed to connect to proxy URL: "http://proxy.acme.com:3128"'],
  [
    'unreachable',
    'aws',
    'SSL validation failed for https://sts.us-east-1.amazonaws.com/ [SSL: CERTIFICATE_VERIFY_FAILED] certificate verify failed',
  ],
];

test.each(sentences)('%s, says %s: %s', (meaning, tool, stderr) => expect(meaningOf(tool, { stderr })).toBe(meaning));

test.each([
  [
    '\nAn error occurred (InvalidClientTokenId) when calling the GetCallerIdentity operation: The security token is invalid.\n',
    'The security token is invalid.',
  ],
  ['ERROR: (gcloud.projects.list) PERMISSION_DENIED: no\nPlease run:\n  $ gcloud auth login', 'PERMISSION_DENIED: no'],
])('of %j a person reads %j', (stderr, told) => expect(complaint({ stderr, stdout: '' })).toBe(told));
