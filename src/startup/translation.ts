/** A text of the page, and the element that shows its translation. */
interface Translation {
  text: Text;
  words: string;
  shown: ChildNode;
}
/** Each is found by both of its nodes. */
const translations = new WeakMap<Node, Translation>();

const isNewTranslation = (node: Node | null): node is ChildNode =>
  node?.nodeName === 'FONT' && node.isConnected && !translations.has(node);

/** Gives a text its place back, where the browser translates it again. */
function end({ text, shown }: Translation, words: string): void {
  translations.delete(text);
  translations.delete(shown);
  text.data = words;
  if (text.nextSibling === shown) shown.replaceWith(text);
  else shown.remove();
}

/**
 * Keeps a page true that the browser translates. The browser puts an element in the place of each
 * text, but Svelte goes on changing and removing the text itself. So the text stays before that
 * element, without its words, until something happens to it.
 */
export function followTranslation(): void {
  function begin(text: Text, { addedNodes, previousSibling, nextSibling }: MutationRecord) {
    const shown = [...addedNodes, previousSibling, nextSibling].find(isNewTranslation);
    if (!shown) return;
    const translation = { text, words: text.data, shown };
    translations.set(text, translation).set(shown, translation);
    text.data = '';
    shown.before(text);
    observer.observe(text, { characterData: true });
  }
  const observer = new MutationObserver((changes) => {
    for (const change of changes) {
      const changed = change.type === 'characterData' && translations.get(change.target);
      if (changed) end(changed, changed.text.data);
      for (const node of change.removedNodes) {
        const translation = translations.get(node);
        if (translation) end(translation, translation.words);
        else if (node.nodeName === '#text' && !node.isConnected) begin(node as Text, change);
      }
    }
    // Drops the records of what was changed here.
    observer.takeRecords();
  });
  observer.observe(document.body, { childList: true, subtree: true });
}
