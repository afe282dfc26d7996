/*
 * Draws the updates page once for each updater state and checks the status text, the search button
 * and the install button. A fake bridge answers with the state under test, a real watch takes it
 * in, and the page is built from that watch.
 */
import { expect, test, vi } from 'vitest';
import { asPrinted } from '../../shared/said.ts';
import type { KestUpdate, UpdateState } from '../../shared/updates.ts';
import { UpdateWatch } from '../updates/watch.ts';
import { settingsParts } from './parts.ts';
import { updatesPage } from './updates-page.ts';

/**
 * A null status means no status line at all; a null canLook means no search button, which differs
 * from false, a button that is there but disabled.
 */
const states: [UpdateState, status: string | null, canLook: boolean | null][] = [
  [{ state: 'off', reason: 'app de desenvolvimento' }, null, null],
  [{ state: 'idle' }, null, true],
  [{ state: 'idle', checkedAt: 1 }, 'Você está na versão mais nova.', true],
  [{ state: 'checking' }, 'Procurando atualizações…', false],
  [{ state: 'downloading', version: '2.0.0', percent: 41 }, 'Baixando o Kestrun 2.0.0… 41%', false],
  [{ state: 'ready', version: '2.0.0', onQuit: false }, null, false],
  [{ state: 'error', message: asPrinted('x'), refused: true }, 'Atualização recusada: a assinatura não confere.', true],
  [
    { state: 'error', message: asPrinted('sem rede'), refused: false },
    'Não deu para procurar atualizações: sem rede',
    true,
  ],
];

for (const [state, status, canLook] of states) {
  test(`the page while the updater tells ${JSON.stringify(state)}`, async () => {
    const answer = () => Promise.resolve(state);
    const bridge: KestUpdate = { state: answer, check: answer, install: vi.fn(), onState: () => () => {} };
    const watch = new UpdateWatch(
      bridge,
      () => {},
      () => Promise.resolve(true),
    );
    // The bridge answers by promise, so this gives the watch a turn to take the state in before
    // the page reads it.
    await answer();
    const page = updatesPage(
      {
        ...{ product: 'Kestrun', version: '1.0.0', engine: '1.0.0', isDevelopmentCopy: false, watch },
        announcement: undefined,
      },
      settingsParts,
    );
    document.body.replaceChildren(...page);
    expect(document.querySelector('[data-name=update-status]')?.textContent ?? null).toBe(status);
    const look = document.querySelector<HTMLButtonElement>('[name=update-check]');
    // A missing button makes this expression null rather than false, so the 'off' case matches its
    // null.
    expect(look && !look.disabled).toBe(canLook);
    expect(document.querySelector('[name=update-install]') !== null).toBe(state.state === 'ready');
  });
}
