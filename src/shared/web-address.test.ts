import { assert, test } from 'vitest';
import { savedDevice } from './portal-device.ts';
import { isWebAddress, short, webAddress } from './web-address.ts';

const typed: [text: string, address: string | null][] = [
  ['localhost:3000', 'http://localhost:3000/'],
  [' 192.168.0.5/painel ', 'http://192.168.0.5/painel'],
  ['[::1]:8080', 'http://[::1]:8080/'],
  ['app.localhost', 'http://app.localhost/'],
  ['nas:5000/web', 'http://nas:5000/web'],
  ['exemplo.com.br/a?b#c', 'https://exemplo.com.br/a?b#c'],
  ['HTTP://Exemplo.com', 'http://exemplo.com/'],
  ['padaria', null],
  ['onde fica a padaria.com', null],
  ['file:///etc/passwd', null],
  ['javascript:alert(1)', null],
  ['data:text/html,oi', null],
  ['https://app.kest.localhost/index.html', null],
  ['app.kest.localhost', null],
  ['', null],
];

test('an address may come without its scheme, and only the web is opened', () => {
  for (const [text, address] of typed) assert.equal(webAddress(text), address, text);
  assert.isFalse(isWebAddress('about:blank'));
});

test('an address is shown without what tells nothing', () => {
  assert.equal(short('https://exemplo.com/caf%C3%A9/'), 'exemplo.com/café');
  assert.equal(short('http://[::1]:3000/'), '::1:3000');
  assert.equal(short('http://a.b/%E0%A4%A'), 'a.b/%E0%A4%A');
});

test('a device that a card cannot have counts as the desktop', () => {
  assert.deepEqual(savedDevice(' 800 × 600 '), { kind: 'custom', size: { w: 800, h: 600 } });
  for (const text of ['100x600', '800x9000', 'tablet', '', null]) assert.equal(savedDevice(text).kind, 'desktop');
});
