// The one window that all pictures are taken of, with workspaces full of what the screens need.
import { readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Locator, Page } from 'playwright';
import type { KeyAction } from '../../../src/shared/keymap.ts';
import { HEAR } from '../../../src/shared/page-link.ts';
import { AgentHome } from '../../agent-home.ts';
import { CloudHome } from '../../cloud-home.ts';
import { MessengerSite } from '../../messenger-site.ts';
import { VoiceService } from '../../voice-service.ts';
import { WholeApp } from '../whole-app.ts';
import { SIZES, type Language, type Size } from './looks.ts';

/** Brings the window to its screen. What it answers is the part worth a closer look, or the window it shows in. */
export type Screen = (stage: Stage) => Promise<Locator | Page | void>;
export type Screens = Readonly<Record<string, Screen>>;

export class Stage {
  readonly agents = new AgentHome();
  private readonly clouds = new CloudHome();
  private readonly site = new MessengerSite([
    { id: '5511911111111@c.us', name: 'Bia Souza', messages: [{ from: 'Bia', text: 'Meu pedido chegou?' }] },
    { id: '5511922222222@c.us', name: 'Caio', messages: [{ from: 'Caio', text: 'Que horas sai?' }] },
  ]);
  /** Its host. */
  messenger = '';
  speech!: VoiceService;
  app!: WholeApp;
  language: Language = 'pt-BR';
  private area: (typeof SIZES)[Size] = SIZES.large;
  /** Set by a screen that Escape does not put away. */
  after: (() => Promise<void>) | null = null;

  async open(): Promise<this> {
    await this.agents.open();
    rmSync(join(this.agents.path, 'bin/agy'));
    symlinkSync(join(this.clouds.path, 'bin/claude'), join(this.agents.path, 'bin/agy')); // runs what it is told
    const profile = join(this.agents.path, '.bash_profile');
    writeFileSync(
      profile,
      `${readFileSync(profile, 'utf8')}PATH=${this.agents.path}/bin:${this.clouds.path}/bin:$PATH\n`,
    );
    this.speech = await VoiceService.start();
    this.messenger = await this.site.start();
    const env = {
      ...this.agents.env,
      ...{ KEST_GEMINI_URL: this.speech.address, KEST_WHATSAPP_TEST_HOST: this.messenger, KEST_LANG: '' },
      ...{ WAYLAND_DISPLAY: 'none', XDG_CURRENT_DESKTOP: '' }, // where the voice has the most to explain
    };
    this.app = await WholeApp.start({ env });
    return this;
  }

  async close(): Promise<void> {
    await this.app?.stop();
    await this.speech?.stop();
    this.site.stop();
    await this.agents.dispose();
    await this.clouds.dispose();
  }

  get page(): Page {
    return this.app.page;
  }

  /** The page is built in one language, so another one loads it again. */
  async speak(language: Language): Promise<void> {
    this.language = language;
    this.page.setDefaultTimeout(15_000); // a busy machine takes its time
    await this.app.run(`kestNative.setSettings({ language: '${language}', appearance: 'system' })`);
    await this.reload();
  }

  async reload(): Promise<void> {
    const loaded = this.page.waitForEvent('load');
    await this.app.run('void setTimeout(() => kestNative.reload())');
    await loaded;
    await this.app.until(`__kest.status === 'ready'`);
  }

  async size(size: Size): Promise<void> {
    this.area = SIZES[size];
    await this.page.setViewportSize(this.area);
  }

  /** Opens a workspace by its name, with nothing selected and all of it in view. */
  async show(name: string): Promise<void> {
    const id = await this.app.run<string>(`__kest.workspaces().find((one) => one.name === '${name}').id`);
    if ((await this.app.run(`__kest.current()?.id`)) !== id) {
      await this.app.run(`__kest.open('${id}')`);
      await this.app.until(`__kest.current()?.id === '${id}'`);
    }
    await this.app.run(`__kest.select([])`);
    await this.do('zoomFit');
    await this.still();
  }

  /** Brings a card to the middle at its own size, or as large as the window has room for. */
  async near(id: string): Promise<Locator> {
    const { x, y, w, h } = (await this.app.cards()).find((card) => card.id === id)!.frame;
    const zoom = Math.min(1, (this.page.viewportSize()!.width - 300) / w);
    await this.app.run(`__kest.centerOn(${x + w / 2}, ${y + h / 2}, ${zoom})`);
    await this.still();
    return this.page.locator(`.card[data-id="${id}"]`);
  }

  async do(kind: KeyAction['kind']): Promise<void> {
    await this.app.run(`__kest.action({ kind: '${kind}' })`);
  }

  /** What the main process would tell the page. */
  async tell(channel: string, payload: unknown): Promise<void> {
    await this.app.run(`${HEAR}('push', '${channel}', ${JSON.stringify(payload)})`);
  }

  async select(...titles: string[]): Promise<void> {
    const ids = await Promise.all(titles.map(async (title) => (await this.app.card(title)).id));
    await this.app.run(`__kest.select(${JSON.stringify(ids)})`);
  }

  sheet(name = ''): Locator {
    return this.page.locator(name ? `[data-sheet=${name}]` : '.sheet').last();
  }

  /** Opens the menu of what is clicked with the right button. */
  async menuOf(target: Locator): Promise<Locator> {
    await target.click({ button: 'right' });
    const menu = this.page.locator('.kest-menu').last();
    await menu.waitFor();
    return menu;
  }

  /** Until nothing moves any more, nor the canvas, which holds a paused animation meanwhile. */
  async still(): Promise<void> {
    await this.app.run(`new Promise((settle) => {
      const end = performance.now() + 1200;
      const moves = () => document.getAnimations().some((one) => one.playState !== 'finished' && one.effect.getTiming().iterations !== Infinity);
      let calm = 0;
      (function look() {
        calm = moves() ? 0 : calm + 1;
        if (calm > 4 || performance.now() > end) settle();
        else requestAnimationFrame(look);
      })();
    })`);
  }

  /** Puts away whatever a screen left open. */
  async rest(): Promise<void> {
    const { after } = this;
    this.after = null;
    await after?.();
    const open = `[...document.querySelectorAll('.sheet, .kest-menu, .palette, .side-panel, .button-panel, .attn-panel, .server-palette')].some((el) => el.getClientRects().length > 0)`;
    for (const other of this.page.context().pages()) if (other !== this.page) await other.close();
    for (let tries = 0; tries < 6 && (tries === 0 || (await this.app.run(open))); tries++) {
      await this.page.keyboard.press('Escape');
      await pause(20);
    }
    if (await this.app.run(open)) await this.reload();
    if (this.page.viewportSize()?.width !== this.area.width) await this.page.setViewportSize(this.area); // another window
    await this.page.mouse.move(2, 2);
    await this.app.run(`(document.activeElement.blur(), __kest.tabsDrop(null))`);
    await this.app.run(`(__kest.putBack(), __kest.setTool('select'), document.getElementById('toast').click())`);
    if (await this.app.run('__kest.sidebarHidden()')) await this.do('toggleSidebar');
  }
}
