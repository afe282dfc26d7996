/*
 * Takes pictures of the app in one language, each state in a light and a dark theme. The steps
 * form one path: terminals are closed, a panel and the sessions are opened, and a workspace is
 * archived, each step starting from what the one before left. No picture is compared with
 * anything, so the test fails only when a step or a wait does. Fixed pauses give the window time
 * to settle between steps.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { test } from 'vitest';
import { WholeApp } from './whole-app.ts';

const out = '/tmp/k/hist-shots';
/**
 * The first two letters name the language: `pt_BR.UTF-8` gives `pt`. They also begin the file
 * names, so runs in two languages keep their pictures apart.
 */
const lang = process.env.SHOT_LANG ?? 'pt_BR.UTF-8';
const tag = lang.slice(0, 2);

test('pictures', async () => {
  const app = await WholeApp.start({
    env: { KEST_LANG: '', LANG: lang, LANGUAGE: tag, SHELL: '/bin/bash' },
    prepare(folder) {
      const home = join(folder, 'home');
      mkdirSync(join(home, 'bin'), { recursive: true });
      for (const name of ['claude', 'codex']) symlinkSync('/work/main/test/stand-in-agent.mjs', join(home, 'bin', name));
      writeFileSync(join(home, '.bash_profile'), `PATH=${home}/bin:${process.env.PATH}\nPS1='pronto> '\n`);
    },
  });
  try {
    // Writes two files for each name, for instance `pt-notice-light.png` and `pt-notice-dark.png`.
    // The dark theme stays on afterwards, until the next call.
    const shot = async (name: string) => {
      for (const theme of ['light', 'dark']) {
        await app.run(`(document.documentElement.dataset.theme = '${theme}')`);
        await pause(250);
        await app.page.screenshot({ path: join(out, `${tag}-${name}-${theme}.png`) });
      }
    };
    const id = await app.firstWorkspace('Loja');
    await app.workspace('Site novo');
    const target = { kind: 'local' } as const;
    const frame = (x: number, y: number) => ({ x, y, w: 560, h: 300 });
    const cards = await app.send(id, [
      { kind: 'createTerminal', frame: frame(0, 0), target, title: 'Menu da loja', agent: 'claude' },
      { kind: 'createTerminal', frame: frame(600, 0), target, title: 'Pagamentos com cartão e boleto', agent: 'codex' },
      { kind: 'createTerminal', frame: frame(0, 340), target, title: 'Servidor', agent: null, command: 'sleep 1000' },
      { kind: 'createTerminal', frame: frame(600, 340), target, title: 'Testes', agent: 'claude' },
      { kind: 'createNote', frame: { x: 1200, y: 0, w: 300, h: 300 }, text: 'Lançar na sexta\n\nFalar com a Ana' },
    ]);
    for (const [card, line] of [[cards[0]!, 'conserte o menu do celular, ele abre atrás do banner'], [cards[1]!, 'o boleto vence no dia errado']] as const) {
      // The lines are joined because a narrow card may break the text; typing starts only once the
      // agent has printed something.
      await app.until(`__kest.terminal('${card}')?.lines.join('').includes('in:')`, 10);
      await app.type(card, line);
      await pause(300);
    }
    await pause(3500);
    // Moves the focus out of any terminal first, so that the next keys are meant for the canvas.
    // The pause after `Control+Digit0` lets the cards come to rest before the click.
    const close = async (title: string) => {
      await app.run(`document.getElementById('viewport').focus()`);
      await app.page.keyboard.press('Control+Digit0');
      await pause(500);
      await (await app.tab(title)).click({ position: { x: 12, y: 6 } });
      await app.page.keyboard.press('Control+Shift+KeyW');
      await pause(500);
    };
    await close('Pagamentos com cartão e boleto');
    await shot('notice');
    await close('Servidor');
    // Gives the agent work right before its card is closed, so that the close brings up a
    // question, which is the next picture.
    await app.type(cards[3]!, 'rode os testes');
    await close('Testes');
    await shot('question');
    // Answers the question with the button that keeps the terminal, as the sheet has to be gone
    // before the next keys.
    await app.page.locator('[data-sheet="close-terminals"] button[name=keep]').click();
    await pause(300);
    await app.page.keyboard.press('Control+Shift+KeyY');
    await pause(600);
    await shot('panel');
    await app.page.keyboard.press('Escape');
    await app.page.keyboard.press('Control+Shift+KeyH');
    await pause(1500);
    await shot('sessions');
    await app.page.keyboard.press('Escape');
    await pause(200);
    await app.page.locator('.side-row', { hasText: 'Loja' }).first().click({ button: 'right' });
    await app.page.getByRole('menuitem').last().click();
    await pause(300);
    await shot('archive');
    await app.page.locator('[data-sheet="archive-workspace"] .primary-action').click();
    await pause(800);
    await app.page.locator('.side-fold').last().click();
    await app.page.locator('.side-row.archived').click();
    await pause(800);
    await shot('archived');
  } finally {
    // Runs after a failed step too, so no app is left behind.
    await app.stop();
  }
});
