import { on } from 'svelte/events';
import { insideWindow, type Point } from './place';

const KEY = 'hv:aiFabPos';
/** A finger that means to tap moves as well. */
const SLACK = 6;
/** A press that lasts longer than this is no tap. */
const HOLD = 700;

const windowSize = () => ({ width: innerWidth, height: innerHeight });

/** What a press has become: it hears how far the finger has come, and how it ended. */
interface Deed {
  move(right: number, down: number): void;
  end(isCancelled: boolean): void;
}

/** What a long press does: it hears how far the finger is from the middle of the face. */
interface Held {
  start(): void;
  move(distance: number): void;
  end(isCancelled: boolean): void;
}

/** Where the face stands, and what a press on it becomes. */
export class Corner {
  /** null: in its usual corner. */
  place = $state.raw<Point | null>(null);
  /** The last press became nothing else. */
  #wasTap = true;

  constructor() {
    try {
      this.#put(JSON.parse(localStorage.getItem(KEY) ?? 'null'));
    } catch {
      // Its usual corner will do.
    }
  }

  readonly #keep = () =>
    this.place
      ? localStorage.setItem(KEY, JSON.stringify(this.place))
      : localStorage.removeItem(KEY);

  #put(wanted: Point | null) {
    const place = wanted && insideWindow(wanted, windowSize());
    if (place?.x === wanted?.x && place?.y === wanted?.y) return void (this.place = place);
    this.place = place;
    this.#keep();
  }

  /** The window has another size. */
  fit = () => this.#put(this.place);

  /** The keys have no press before their click. */
  isTap = ({ detail }: MouseEvent) => !detail || this.#wasTap;

  press = (event: PointerEvent & { currentTarget: HTMLElement }, held?: Held) => {
    if (event.button) return;
    const { clientX, clientY, pointerId } = event;
    // Where it stands, not where it shows: a pressed face is drawn smaller.
    const { offsetLeft: x, offsetTop: y, offsetWidth, offsetHeight } = event.currentTarget;
    const fromMiddle = { x: clientX - x - offsetWidth / 2, y: clientY - y - offsetHeight / 2 };
    let deed: Deed | undefined;
    this.#wasTap = true;

    const begin = (next: Deed) => {
      clearTimeout(timer);
      deed = next;
      this.#wasTap = false;
    };
    const hold = ({ start, move, end }: Held) => {
      begin({
        move: (right, down) => move(Math.hypot(fromMiddle.x + right, fromMiddle.y + down)),
        end,
      });
      start();
    };
    const timer = held && setTimeout(hold, HOLD, held);
    const onmove = (moved: PointerEvent) => {
      if (moved.pointerId !== pointerId) return;
      const [right, down] = [moved.clientX - clientX, moved.clientY - clientY];
      if (!deed && Math.max(Math.abs(right), Math.abs(down)) > SLACK) begin(this.#drag({ x, y }));
      deed?.move(right, down);
    };
    const onend = (ended: PointerEvent) => {
      if (ended.pointerId !== pointerId) return;
      clearTimeout(timer);
      for (const stop of stops) stop();
      deed?.end(ended.type === 'pointercancel');
    };
    const stops = [
      on(window, 'pointermove', onmove),
      on(window, 'pointerup', onend),
      on(window, 'pointercancel', onend),
    ];
  };

  #drag = ({ x, y }: Point): Deed => ({
    move: (right, down) => {
      this.place = insideWindow({ x: x + right, y: y + down }, windowSize());
    },
    end: this.#keep,
  });
}
