/** Where a Linux desktop's settings say that a folder of the person is. Desktops translate their names, and people move them. */
export function movedFolder(settings: string, name: 'DESKTOP' | 'DOCUMENTS' | 'DOWNLOAD', home: string): string | null {
  const [, written] = new RegExp(`^XDG_${name}_DIR="(.+)"$`, 'm').exec(settings) ?? [];
  const path = written?.replace(/\\(.)/g, '$1').replace(/^\$HOME(?=\/|$)/, () => home);
  return path?.startsWith('/') ? path.replace(/(.)\/+$/, '$1') : null;
}
