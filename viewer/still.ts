// What shows in place of a text: a picture, or why there is nothing to read.
import type { PaneFile } from '../src/shared/viewer.ts';
import { button, el, wrap } from './element.ts';
import { icon } from './icons.ts';
import { post } from './link.ts';
import { t } from './texts.ts';

/**
 * A picture needs both the kind and its data. An image without data falls through to the reasons
 * below, where it gets the file icon and the general message unless the file brings its own.
 */
export function still(file: PaneFile): HTMLElement {
  const { image, imageInfo = '', kind, limit, message, name, size } = file;
  if (kind === 'image' && image) {
    const picture = el('img');
    picture.src = image;
    picture.alt = name;
    const shown = wrap('picture', wrap('picture-room', picture), el('p', '', imageInfo));
    // The copy has the kind 'error', so this second call cannot take the picture branch again. The
    // reason replaces picture and caption together.
    picture.onerror = () => shown.replaceWith(still({ ...file, kind: 'error' }));
    return shown;
  }
  const why = wrap('why', icon(kind === 'missing' ? 'missing' : kind === 'error' ? 'warning' : 'file', 28));
  if (kind === 'binary') why.append(emphasized(t('<b>Arquivo binário</b> ({0}): o painel não mostra.', size)));
  else if (kind === 'toobig') {
    why.append(emphasized(t('<b>Arquivo grande demais</b> ({0}): o painel mostra até {1}.', size, limit || '2 MB')));
  } else
    why.append(
      el(
        'p',
        '',
        message || (kind === 'missing' ? t('Este arquivo não existe mais.') : t('Não deu para ler o arquivo.')),
      ),
    );
  if (kind === 'binary' || kind === 'toobig') {
    why.append(button(t('Abrir no Quick Look'), 'small', () => post({ type: 'quickLook' })));
  }
  return why;
}

/** What stands between the two marks is strong. */
function emphasized(text: string): HTMLElement {
  const line = el('p');
  // Pieces with an odd index stood between the marks: '<b>A</b> b' splits into '', 'A' and ' b'. A
  // mark at the very start still leaves an empty first piece, which keeps the count right.
  text.split(/<\/?b>/).forEach((part, index) => line.append(index % 2 === 1 ? el('strong', '', part) : part));
  return line;
}
