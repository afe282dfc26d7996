/*
 * Starts a small app 25 times, one after another, and counts the starts in which the page's own
 * script did not find `kestNative` there.
 */
import { TinyApp } from './tiny-app.ts';
let bad = 0; const N = 25;
for (let i = 0; i < N; i++) {
  const app = await TinyApp.start({ 'renderer/index.html': '<!doctype html><script src="a.js"></script>', 'renderer/a.js': 'var had = typeof kestNative' });
  const had = await app.page.evaluate('had').catch(String);
  if (had !== 'object') { bad++; console.log(i, had, app.page.url(), app.log().split('\n').filter((l) => !l.includes('motor')).join('\n')); }
  await app.stop();
}
console.log('bad', bad, 'of', N); process.exit();
