declare module 'subset-font' {
  interface Options {
    targetFormat?: 'truetype' | 'woff2';
    /** The text must be empty then. */
    keepAllGlyphs?: boolean;
    /** Leaves out what ligatures could make of the letters kept, unless it is kept itself. */
    noLayoutClosure?: boolean;
    variationAxes?: Record<string, { min: number; max: number }>;
  }
  export default function subsetFont(
    font: Buffer,
    text: string,
    options?: Options,
  ): Promise<Buffer>;
}
