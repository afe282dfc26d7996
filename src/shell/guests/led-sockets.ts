// Web sockets cannot be led on their way, as requests can. So each one that goes to the page's own machine first asks for the
// port that leads there: this stands before every script of a page whose machine is a server, and of its workers.

/** Nothing else is asked under this path. */
export const ASK_WAY = '/.kestrun-way';

/** Service workers cannot wait for an answer: there it changes nothing. */
export const LEAD_SOCKETS = `(() => {
  const { XMLHttpRequest, URL } = globalThis;
  if (!XMLHttpRequest) return;
  const led = (address) => {
    let url;
    try {
      url = new URL(address, location.href);
    } catch {
      return address;
    }
    if (!/^(localhost|.+\\.localhost|127(\\.\\d+){3}|\\[::1\\]|0\\.0\\.0\\.0)$/.test(url.hostname)) return address;
    const ask = new XMLHttpRequest();
    try {
      ask.open('GET', url.protocol.replace('ws', 'http') + '//' + url.host + '${ASK_WAY}', false);
      ask.send();
      url.port = ask.responseText;
    } catch {
      url.hostname = 'unreachable.invalid'; // never a port of this computer
    }
    return url;
  };
  for (const name of ['WebSocket', 'WebSocketStream']) {
    const Native = globalThis[name];
    if (!Native) continue;
    globalThis[name] = new Proxy(Native, {
      construct: (target, [address, ...rest], self) => Reflect.construct(target, [led(address), ...rest], self),
    });
    Native.prototype.constructor = globalThis[name];
  }
})();`;
