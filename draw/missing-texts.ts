// The drawing component speaks Portuguese and Spanish, but not all of it: for what it lacks there it takes the English text.
// These texts stand in that place, before it shows.
import english, { type Texts } from 'whiteboard-texts';
import { language } from './parameters.ts';
import texts from './texts.json';

if (language !== 'en') {
  for (const [path, [portuguese, spanish]] of Object.entries(texts)) {
    const names = path.split('.');
    const last = names.pop()!;
    const group = names.reduce((outer, name) => outer[name] as Texts, english);
    group[last] = (language === 'pt-BR' ? portuguese : spanish)!;
  }
}
