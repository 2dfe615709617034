import {
  clearDraft,
  draftKey,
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

const place = (key: string) => ({ key, persist: makeDebouncedPersist(key) });

interface Form {
  name: string;
  imgUrl: string;
  barcode?: string;
}
/** What stands in the fields of an editor. */
interface Typed<Fields> {
  form: { imgUrl: string };
  /** The fields as a draft keeps them, without pictures of ingredients. */
  readonly kept: Fields;
  fill(form: Fields): void;
}

/** Keeps what is typed in an editor until its record is saved. */
export class DraftKeeper<Fields extends Form> {
  /** Unsaved changes of an earlier time were restored. */
  restored = $state(false);

  readonly #editor: Editor;
  readonly #typed: Typed<Fields>;
  readonly #asLoaded: Fields;
  #kept: ReturnType<typeof place>;
  /** The fields as they were last saved or loaded: only a difference is worth keeping. */
  #last: string;
  #ended = false;
  #awaitsPhoto = false;

  constructor(editor: Editor, typed: Typed<Fields>, { id, record }: Opening & { record?: Picked }) {
    this.#editor = editor;
    this.#typed = typed;
    this.#asLoaded = typed.kept;
    this.#last = JSON.stringify(this.#asLoaded);
    sweepDrafts();
    this.#kept = place(id || record ? draftKey(editor, id, record) : newItemKey(editor));
  }

  restore(): void {
    const { barcode } = this.#asLoaded;
    const { key } = this.#kept;
    let draft = loadDraft<Fields>(key);
    if (key.endsWith(':new') && barcode && draft && draft.barcode !== barcode) {
      // The kept draft is of another product and must not be overwritten.
      this.#kept = place(`${key}:${barcode}`);
      draft = loadDraft(this.#kept.key);
    }
    if (draft?.name !== undefined) this.#show({ ...this.#asLoaded, ...draft }, true);
    const { imgUrl } = this.#typed.form;
    this.#awaitsPhoto = true;
    void loadDraftImg(this.#kept.key).then((photo) => {
      const { form } = this.#typed;
      // The person may have chosen another photo meanwhile.
      if (!photo || !this.#awaitsPhoto || form.imgUrl !== imgUrl || photo === imgUrl) return;
      form.imgUrl = photo;
      this.#last = JSON.stringify(this.#typed.kept);
      this.restored = true;
    });
  }

  #show(form: Fields, restored: boolean): void {
    this.#typed.fill(form);
    this.#last = JSON.stringify(this.#typed.kept);
    this.restored = restored;
  }

  /** Called as an effect. */
  readonly keep = (): void => {
    const typed = this.#typed.kept;
    const text = JSON.stringify(typed);
    if (text === this.#last || this.#ended) return;
    const { imgUrl }: Fields = JSON.parse(this.#last);
    this.#last = text;
    this.#kept.persist(typed);
    // A photo lies in a database, and a page that closes has no time left to write there.
    if (typed.imgUrl !== imgUrl) this.keepNow();
  };
  /** Called when the page may be closed. */
  readonly keepNow = (): void => this.#kept.persist.flush();

  #forget(): void {
    this.#awaitsPhoto = false;
    this.#kept.persist.cancel();
    clearDraft(this.#kept.key);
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
  /** The record exists now: what is typed from here on is a change of it. */
  moveTo(id: RowId): void {
    this.#forget();
    this.#kept = place(draftKey(this.#editor, id));
  }
}
