// The drawing component speaks Portuguese and Spanish, but not all of it: for what it lacks there it takes the English text.
// These texts stand in that place before it shows, and in place of what it says badly.
import english, { type Texts } from 'whiteboard-texts/en';
import { language } from './parameters.ts';
import texts from './texts.json';

const isPortuguese = language === 'pt-BR';

/** The component reads the same object. */
const ownTexts = () => (isPortuguese ? import('whiteboard-texts/pt-BR') : import('whiteboard-texts/es-ES'));

if (language !== 'en') {
  const { default: own } = await ownTexts();
  for (const [path, [portuguese, spanish]] of Object.entries(texts)) {
    const names = path.split('.');
    const last = names.pop()!;
    const text = (isPortuguese ? portuguese : spanish)!;
    for (const table of [english, own]) {
      const group = names.reduce<Texts | undefined>((outer, name) => outer?.[name] as Texts | undefined, table);
      if (group) group[last] = text;
    }
  }
}
