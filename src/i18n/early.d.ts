declare module 'virtual:early-texts' {
  const texts: { [name: string]: typeof texts | string };
  export default texts;
}
