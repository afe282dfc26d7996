import { test } from 'vitest';
import { TestEngine, until, pause } from './engine.ts';
test('real', async () => {
  const engine = await new TestEngine({ HOME: '/tmp/ag/h', TMUX_TMPDIR: '/tmp/ag/tm', SHELL: '/bin/bash' }).start();
  const client = await engine.connect();
  try {
    for (const program of ['claude', 'codex']) {
      const card = await client.card({ directory: '~/proj' });
      const t = await client.attach(card, 120, 40);
      await until('prompt', () => t.text.includes('pronto>'));
      t.type(`${program}\r`);
      await pause(6000);
      t.type('limpe a mesa'); await pause(500); t.type('\r');
      await pause(4000);
      console.log(client.events.filter((e) => e.name === 'agents.external').at(-1));
      console.log(await client.ask('terminal.external', card));
      console.log((await client.ask<any>('conversations.list', { agent: program, target: { kind: 'local' }, directory: '~/proj', untitled: true })).conversations.slice(0, 3));
      const at = performance.now();
      await client.ask('terminal.convert', { ...card, waitForIdle: true });
      const done = () => client.events.find((e) => e.name === 'convert.done' && (e.payload as any).node === card.node);
      await until('done', done, 40000);
      console.log(done(), performance.now() - at);
      await pause(3000);
      const { text } = await client.ask<any>('terminal.history', { ...card, lines: 200 });
      console.log('HISTORY', text.replace(/\x1b\[[0-9;:]*m/g, '').slice(-1500));
      const { text: screen } = { text: t.text.slice(-6000) };
      console.log('SCREEN', screen.replace(/\x1b\[[0-9;:?]*[a-zA-Z]/g, ' ').replace(/\s+/g, ' ').slice(-900));
    }
  } finally { await engine.dispose(); }
}, 120000);
