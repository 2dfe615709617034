import { Blob, Buffer as Text, Face, Font, shape } from 'harfbuzzjs';
import subsetFont from 'subset-font';

/** Finds names in quotes or between tags. */
const NAME = /["'`>]([a-z0-9_]{2,})["'`<]/g;

/**
 * Returns the font with only the icons that the sources name. It is fifty times smaller than all of
 * them. So the name of an icon has to be written out in a source, and never be put together at run
 * time.
 */
export async function onlyNamedIcons(font: Buffer, sources: string[]): Promise<Buffer> {
  const whole = await subsetFont(font, '', { keepAllGlyphs: true, targetFormat: 'truetype' });
  const face = new Face(new Blob(whole));
  const drawn = new Font(face);
  const signs = new Map(
    [...face.collectUnicodes()].map((sign) => [drawn.nominalGlyph(sign), sign]),
  );

  const names = new Set(
    sources.flatMap((source) => [...source.matchAll(NAME)].map(([, name]) => name!)),
  );
  const usedIcons = [...names].map((name) => {
    const text = new Text();
    text.addText(name);
    text.guessSegmentProperties();
    shape(drawn, text);
    // The font turns the letters of an icon's name into one sign.
    const [glyph, second] = text.getGlyphInfos();
    const sign = glyph && !second && signs.get(glyph.codepoint);
    return sign ? name + String.fromCodePoint(sign) : '';
  });
  return subsetFont(whole, usedIcons.join(''), { targetFormat: 'woff2', noLayoutClosure: true });
}
