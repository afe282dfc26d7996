declare module '*/locales/en-B4ZKOASM.js' {
  export interface Texts {
    [name: string]: Texts | string;
  }
  const texts: Texts;
  export default texts;
}
