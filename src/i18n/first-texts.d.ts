declare module 'virtual:first-texts/*' {
  const texts: { [name: string]: typeof texts | string };
  export default texts;
}
