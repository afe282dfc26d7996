/** The drawing component's English texts: the build knows their file. */
declare module 'whiteboard-texts' {
  export interface Texts {
    [name: string]: Texts | string;
  }
  const texts: Texts;
  export default texts;
}
