/** The drawing component's texts in one language: the build knows their file. */
declare module 'whiteboard-texts/*' {
  export interface Texts {
    [name: string]: Texts | string;
  }
  const texts: Texts;
  export default texts;
}
