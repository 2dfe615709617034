import {
  clearDraft,
  draftKey,
  isSameKind,
  loadDraft,
  loadDraftImg,
  makeDebouncedPersist,
  newItemKey,
  sweepDrafts,
  type Editor,
} from '@/data/device/drafts';
import type { RowId } from '@/domain/ids';
import type { Picked } from '@/domain/pick-identity';
import type { Opening } from './opening';

const storageAt = (key: string) => ({ key, persist: makeDebouncedPersist(key) });

interface Form {
  name: string;
  imgUrl: string;
  barcode?: string;
  isRecipe?: boolean;
}
/** The content of an editor's fields. */
interface Typed<Fields> {
  form: { imgUrl: string };
  /** The fields as they are stored in a draft, without the pictures of ingredients. */
  readonly forDraft: Fields;
  fill(form: Fields): void;
}

/** Keeps what is typed in an editor until its record is saved. */
export class DraftKeeper<Fields extends Form> {
  /** Whether unsaved changes were restored. */
  restored = $state(false);

  readonly #editor: Editor;
  readonly #typed: Typed<Fields>;
  readonly #asLoaded: Fields;
  #storage: ReturnType<typeof storageAt>;
  /** The fields when they were last stored or loaded. Only a difference has to be stored. */
  #last: string;
  #ended = false;
  #awaitsPhoto = false;

  constructor(editor: Editor, typed: Typed<Fields>, { id, record }: Opening & { record?: Picked }) {
    this.#editor = editor;
    this.#typed = typed;
    this.#asLoaded = typed.forDraft;
    this.#last = JSON.stringify(this.#asLoaded);
    sweepDrafts();
    this.#storage = storageAt(
      id || record ? draftKey(editor, id, record) : newItemKey(editor, this.#asLoaded.isRecipe),
    );
  }

  restore(): void {
    const { barcode, isRecipe } = this.#asLoaded;
    const { key } = this.#storage;
    let draft = loadDraft<Fields>(key);
    if (draft && !isSameKind(draft, isRecipe)) {
      // A recipe that was left isn't the meal that is begun now, and must not be overwritten.
      this.#storage = storageAt(`${key}:${isRecipe ? 'recipe' : 'meal'}`);
      draft = loadDraft(this.#storage.key);
    }
    if (key.endsWith(':new') && barcode && draft && draft.barcode !== barcode) {
      // The stored draft is about another product and must not be overwritten.
      this.#storage = storageAt(`${key}:${barcode}`);
      draft = loadDraft(this.#storage.key);
    }
    if (draft?.name !== undefined) this.#show({ ...this.#asLoaded, ...draft }, true);
    const { imgUrl } = this.#typed.form;
    this.#awaitsPhoto = true;
    void loadDraftImg(this.#storage.key).then((photo) => {
      const { form } = this.#typed;
      // The person may have chosen another photo meanwhile.
      if (!photo || !this.#awaitsPhoto || form.imgUrl !== imgUrl || photo === imgUrl) return;
      form.imgUrl = photo;
      this.#last = JSON.stringify(this.#typed.forDraft);
      this.restored = true;
    });
  }

  #show(form: Fields, restored: boolean): void {
    this.#typed.fill(form);
    this.#last = JSON.stringify(this.#typed.forDraft);
    this.restored = restored;
  }

  /** Runs as an effect, whenever something is typed. */
  readonly keep = (): void => {
    const typed = this.#typed.forDraft;
    const text = JSON.stringify(typed);
    if (text === this.#last || this.#ended) return;
    const { imgUrl }: Fields = JSON.parse(this.#last);
    this.#last = text;
    this.#storage.persist(typed);
    // Photos are stored at once, because a database is too slow for a page that is being closed.
    if (typed.imgUrl !== imgUrl) this.keepNow();
  };
  /** Called when the page may be closed. */
  readonly keepNow = (): void => this.#storage.persist.flush();

  #forget(): void {
    this.#awaitsPhoto = false;
    this.#storage.persist.cancel();
    clearDraft(this.#storage.key);
  }
  /** Called when the record is saved. */
  end(): void {
    this.#ended = true;
    this.#forget();
  }
  discard(): void {
    this.#forget();
    this.#show(this.#asLoaded, false);
  }
  /** Called when the record has been created. What is typed from now on is a change of it. */
  moveTo(id: RowId): void {
    this.#forget();
    this.#storage = storageAt(draftKey(this.#editor, id));
  }
}
