// A window that this page opens and fills itself. Its document begins empty, and gets this one's language, colours and styles.
import { h } from './element.ts';

export function dressWindow({ documentElement: root, head, body }: Document, title: string): void {
  const { lang, dataset } = document.documentElement;
  root.lang = lang;
  if (dataset.theme) root.dataset.theme = dataset.theme;
  const styles = [...document.querySelectorAll<HTMLLinkElement>('link[rel=stylesheet]')].map(({ href }) => {
    const link = h('link');
    link.rel = 'stylesheet';
    link.href = href;
    return link;
  });
  head.append(h('title', '', title), ...styles);
  body.dataset.platform = document.body.dataset.platform ?? '';
}
