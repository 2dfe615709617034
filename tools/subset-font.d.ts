declare module 'subset-font' {
  interface Options {
    targetFormat?: 'truetype' | 'woff2';
    /** If this is set, the text must be empty. */
    keepAllGlyphs?: boolean;
    /** Leaves out ligatures of the characters, unless these are in the text, too. */
    noLayoutClosure?: boolean;
    variationAxes?: Record<string, { min: number; max: number }>;
  }
  export default function subsetFont(
    font: Buffer,
    text: string,
    options?: Options,
  ): Promise<Buffer>;
}
