const SIGNS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

const HEADINGS = [
  ['### ', 'h4'],
  ['## ', 'h3'],
  ['# ', 'h3'],
] as const;

/** Formats bold text, code and links in a line that is escaped already. */
export function renderNoteInline(line: string): string {
  const addresses: string[] = [];
  return (
    line
      .replaceAll('\0', '')
      // Stars and backticks inside an address belong to the address.
      .replace(
        /\[([^\]]+)\]\((https?:[^)]+)\)/gi,
        (_, label, address) => `[${label}](\0${addresses.push(address) - 1})`,
      )
      .replace(/\*\*([^*]+)\*\*/g, '<strong>$1</strong>')
      .replace(/`([^`]+)`/g, '<code>$1</code>')
      .replace(
        /\[([^\]]+)\]\(\0(\d+)\)/g,
        (_, label, at) => `<a href="${addresses[at]}" target="_blank" rel="noopener">${label}</a>`,
      )
  );
}

function renderLine(line: string): string {
  if (!line) return '<br />';
  const [mark, tag] = HEADINGS.find(([mark]) => line.startsWith(mark)) ?? ['', 'p'];
  return `<${tag}>${renderNoteInline(line.slice(mark.length))}</${tag}>`;
}

/**
 * Turns the notes of a release into HTML: lists, headings, paragraphs, bold text, code and links.
 * Everything else stays text.
 */
export function renderReleaseNotes(text?: string | null): string {
  if (!text) return '';
  const parts: string[] = [];
  let isList = false;
  for (const raw of text.replace(/[&<>"]/g, (sign) => SIGNS[sign]!).split('\n')) {
    const line = raw.trimEnd();
    const isItem = /^[-*] /.test(line);
    if (isItem !== isList) parts.push(isItem ? '<ul>' : '</ul>');
    isList = isItem;
    parts.push(isItem ? `<li>${renderNoteInline(line.slice(2))}</li>` : renderLine(line));
  }
  return parts.join('') + (isList ? '</ul>' : '');
}
