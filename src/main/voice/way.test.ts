/*
 * Checks that calls and live sessions reach the service through the proxy named in the
 * environment, and which addresses go without one. Each test gets a fresh service and a small
 * proxy that notes every tunnel it is asked for and, when `login` is set, demands exactly that
 * header. The service is addressed by a name that the proxy maps to the local port, so success
 * proves that the tunnel was used. The last table calls proxyFor alone, with an environment of its
 * own.
 */
import { createServer, type Server } from 'node:http';
import { connect, type AddressInfo, type Socket } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { GOOD_KEY, VoiceService } from '../../../test/voice-service.ts';
import type { CloseReason } from '../../shared/voice/live.ts';
import { geminiEndpoints } from './endpoints.ts';
import { GeminiLiveSession } from './live-session.ts';
import { openLiveSocket } from './live-socket.ts';
import { checkKey } from './models.ts';
import { proxyFor } from '../way.ts';

// The service has a name that only the proxy can find.
const SERVICE = 'http://speech.test:8080';

let service: VoiceService;
let proxy: Server;
let asked: string[];
/**
 * Empty lets everyone through. The proxy reads it at each connection, so a test can set it after
 * the proxy has started.
 */
let login: string;

beforeEach(async () => {
  service = await VoiceService.start();
  asked = [];
  login = '';
  // Node raises 'connect' for a CONNECT request and hands over the bare socket, so the proxy
  // writes its own status lines.
  proxy = createServer().on('connect', ({ url, headers }, client: Socket) => {
    asked.push(String(url));
    if (login && headers['proxy-authorization'] !== login) return client.end('HTTP/1.1 407 Login\r\n\r\n');
    // Takes no notice of the name that was asked for; only the port of the local service is used.
    const far = connect(Number(new URL(service.address).port), '127.0.0.1');
    client.write('HTTP/1.1 200 OK\r\n\r\n');
    client.pipe(far).pipe(client);
    // A socket error without a listener would be thrown and end the test process, and either side
    // may break off when a test closes.
    for (const end of [client, far]) end.on('error', () => {});
  });
  // Port 0 lets the system pick a free one, so the address can be read only after listening has
  // begun.
  await new Promise<void>((ready) => proxy.listen(0, '127.0.0.1', ready));
  // The password is written with %20 for its space, and the test below expects the decoded "se
  // gredo" in the header. The proxy is given without a scheme, which has to work as well.
  vi.stubEnv('http_proxy', `ana:se%20gredo@127.0.0.1:${(proxy.address() as AddressInfo).port}`);
  // Emptied so that an exception set on the machine running the tests cannot lead around the
  // proxy.
  vi.stubEnv('no_proxy', '');
});
afterEach(async () => {
  vi.unstubAllEnvs();
  proxy.close();
  await service.stop();
});

const { live, models } = geminiEndpoints({ KEST_GEMINI_URL: SERVICE }, true);

test('questions and live transcriptions go through the proxy, with its login', async () => {
  login = `Basic ${Buffer.from('ana:se gredo').toString('base64')}`;
  expect(await checkKey(GOOD_KEY, models)).toBeNull();
  const options = { model: 'm', languages: [], vocabulary: [], smart: false };
  const session = new GeminiLiveSession({ ...options, apiKey: GOOD_KEY, endpoint: live, socket: openLiveSocket });
  session.start();
  await vi.waitFor(() => expect(session.isReady).toBe(true));
  session.close();
  // One tunnel for the question and one for the socket, both asked for by name and port.
  expect(asked).toEqual(['speech.test:8080', 'speech.test:8080']);
});

test('a proxy that does not let the voice through is named', async () => {
  // No Basic header can equal this, so the proxy answers 407 each time, and that number must show
  // up in the message.
  login = 'another';
  expect(await checkKey(GOOD_KEY, models)).toMatchObject({
    kind: 'network',
    message: { text: 'o proxy %@ recusou a conexão (%@)', values: [expect.any(String), '407'] },
  });
  // A kind of proxy that is not supported: the session closes with a network reason that names the
  // scheme.
  vi.stubEnv('http_proxy', 'socks4://127.0.0.1:1');
  const reasons: CloseReason[] = [];
  const session = new GeminiLiveSession({
    ...{ model: 'm', languages: [], vocabulary: [], smart: false },
    ...{ apiKey: GOOD_KEY, endpoint: live, socket: openLiveSocket },
  });
  session.onClose = (reason) => reasons.push(reason);
  session.start();
  await vi.waitFor(() => expect(reasons).toMatchObject([{ kind: 'network', message: { values: ['socks4:'] } }]));
});

// An entry with a leading dot covers the names below it, in any case. One with a port spares only
// that port, so "a.example:80" leaves https alone, and "a.example" does not cover "ba.example".
// Address ranges work for IPv4 and IPv6.
test.each<[address: string, without: string, through: boolean]>([
  ['https://a.example', '', true],
  ['https://a.example', 'b.example, .EXAMPLE', false],
  ['https://a.example', 'a.example:80', true],
  ['https://ba.example', 'a.example', true],
  ['https://a.example', '*', false],
  ['http://127.0.0.1:5', '', false],
  ['https://10.1.2.3', 'fd00::/8,10.0.0.0/8', false],
  ['https://[fd00::1]', 'fd00::/8', false],
  ['https://11.1.2.3', '10.0.0.0/8', true],
])('%s without %j', (address, without, through) => {
  const env = { HTTPS_PROXY: 'p', all_proxy: 'q', NO_PROXY: without };
  expect(proxyFor(new URL(address), env)).toBe(through ? 'p' : null);
});
