// The whiteboard of a drawing card, as a page of its own. The window keeps the drawing; the page draws, and hands over what
// has changed.
//
//   whiteboard   the drawing component, and all that is asked of it     saving      when a change goes to the window
//   look         by hand, or clean                                      pictures    those that come from elsewhere
//   copied       what goes to the clipboard, and comes from it
//   operations   what agents do; short-elements: how they write it      mouse-wheel, entering, escape
import './own-fonts.ts';
import './missing-texts.ts';
import { messageOf, reportErrors } from '../src/framed/window-link.ts';
import { copyForOthers } from './copied.ts';
import { enterByDoubleClick } from './entering.ts';
import { leaveOnEscape } from './escape.ts';
import { hearCalls, post, relayToWindow } from './link.ts';
import { MouseWheel } from './mouse-wheel.ts';
import { runOperation } from './operations.ts';
import { language } from './parameters.ts';
import { addPictures, takePictures } from './pictures.ts';
import { Saving } from './saving.ts';
import { openWhiteboard } from './whiteboard.ts';

reportErrors(post);
document.documentElement.lang = language;
relayToWindow();
const board = await openWhiteboard();
const saving = new Saving(board);
const wheel = new MouseWheel(board);
leaveOnEscape(board);
copyForOthers();
takePictures(board);
enterByDoubleClick();
hearCalls({
  load(drawing) {
    const more = board.load(drawing);
    saving.begin(drawing.scene, more);
  },
  merge({ scene }) {
    board.merge(scene);
    saving.know(scene);
    saving.now();
  },
  add: ({ pictures }) => void addPictures(board, pictures),
  run({ id, op, args }) {
    runOperation(board, op, args)
      .then((ok) => {
        saving.now(); // before the answer: it says that the drawing has changed
        post({ type: 'answer', id, ok });
      })
      .catch((error: unknown) => post({ type: 'answer', id, err: messageOf(error) }));
  },
  theme: (theme) => board.setTheme(theme),
  wheel: (zooms) => (wheel.zooms = zooms),
  look: (look) => board.setLook(look),
  flush(number) {
    saving.now();
    post({ type: 'flushed', number });
  },
  pictures: (missing) => saving.again(missing),
  scale: (scale) => board.setScale(scale),
});
post({ type: 'ready' });
