// The script root of the app window. The order matters: no text before the language is set, no paint without the theme.
import { setReporter } from '../shared/report.ts';
import { App } from './app.ts';
import { setLanguage } from './base/i18n.ts';
import { installInspection, watchPolicy } from './inspect/index.ts';
import { resolveTheme } from './settings/theme.ts';
import { terminalTheme, termSettings } from './terminals/look.ts';
import { byId } from './ui/element.ts';
import { installFieldMenu, installFrameMenus } from './ui/field-menu.ts';
import { installFrameTips } from './ui/frame-tips.ts';
import { dropStrayCarets } from './ui/stray-caret.ts';
import { windowChrome } from './ui/window-chrome.ts';
import { askStanding } from './window/boot.ts';
import { askFirst } from './window/connected.ts';
import { readParameters } from './window/parameters.ts';

/** The browser notes in which function an import stands. Outside of any it would read this whole file again: 10 ms. */
const translations = () => import('../../gen/strings.json');

setReporter((error) => console.error(error));
const standing = askStanding();
askFirst();
const start = readParameters(location.search);
const portuguese = start.language === 'pt-BR'; // the texts' own language needs no table
setLanguage(start.language, portuguese ? undefined : await translations());
termSettings.renderer = start.terminalRenderer;
document.body.dataset.platform = start.platform;

const theme = resolveTheme(start.appearance);
document.documentElement.dataset.theme = theme;
terminalTheme(theme === 'dark');

// Ctrl and the wheel belong to the canvas: the page itself never zooms.
addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { passive: false });
watchPolicy();
installFieldMenu(window);
installFrameMenus();
installFrameTips();
dropStrayCarets();

if (start.frameless) windowChrome();
byId('app').hidden = false; // laid out once, with everything in it
const app = new App();
void app.boot(standing);
app.unsaved.publish();
installInspection(app);
