import { on } from 'svelte/events';
import { deviceStorage } from '@/platform/browser-storage';
import { insideWindow, type Point } from './place';

const KEY = 'hv:aiFabPos';
/** A finger may move by this many pixels during a tap. */
const SLACK = 6;
/** After this many milliseconds a press is a long press. */
const HOLD = 700;

const windowSize = () => ({ width: innerWidth, height: innerHeight });

/**
 * What follows a press on the face: a drag or a recording. `move` gets the distance from the start,
 * in pixels.
 */
interface Gesture {
  move(right: number, down: number): void;
  end(isCancelled: boolean): void;
}

/** What a long press does. `move` gets the distance from the middle of the face, in pixels. */
interface Held {
  start(): void;
  move(distance: number): void;
  end(isCancelled: boolean): void;
}

/** The position of the face, and what presses on it do. */
export class MovableFace {
  /** Where the person has moved the face to. Null while it is in its usual corner. */
  place = $state.raw<Point | null>(null);
  /** Whether the last press was neither a drag nor a long press. */
  #wasTap = true;

  constructor() {
    this.#put(deviceStorage.readJson<Point>(KEY));
  }

  readonly #keep = () => void deviceStorage.write(KEY, this.place && JSON.stringify(this.place));

  #put(wanted: Point | null) {
    const place = wanted && insideWindow(wanted, windowSize());
    if (place?.x === wanted?.x && place?.y === wanted?.y) return void (this.place = place);
    this.place = place;
    this.#keep();
  }

  /** Keeps the face inside the window after a change of its size. */
  fit = () => this.#put(this.place);

  /** Whether a click is a tap. Clicks by the keyboard have no press before them. */
  isTap = ({ detail }: MouseEvent) => !detail || this.#wasTap;

  press = (event: PointerEvent & { currentTarget: HTMLElement }, held?: Held) => {
    if (event.button) return;
    const { clientX, clientY, pointerId } = event;
    // These values ignore the scale, because a pressed face is drawn smaller.
    const { offsetLeft: x, offsetTop: y, offsetWidth, offsetHeight } = event.currentTarget;
    const fromMiddle = { x: clientX - x - offsetWidth / 2, y: clientY - y - offsetHeight / 2 };
    let gesture: Gesture | undefined;
    this.#wasTap = true;

    const begin = (next: Gesture) => {
      clearTimeout(timer);
      gesture = next;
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
      if (!gesture && Math.max(Math.abs(right), Math.abs(down)) > SLACK)
        begin(this.#drag({ x, y }));
      gesture?.move(right, down);
    };
    const onend = (ended: PointerEvent) => {
      if (ended.pointerId !== pointerId) return;
      clearTimeout(timer);
      for (const stop of stops) stop();
      gesture?.end(ended.type === 'pointercancel');
    };
    const stops = [
      on(window, 'pointermove', onmove),
      on(window, 'pointerup', onend),
      on(window, 'pointercancel', onend),
    ];
  };

  #drag = ({ x, y }: Point): Gesture => ({
    move: (right, down) => {
      this.place = insideWindow({ x: x + right, y: y + down }, windowSize());
    },
    end: this.#keep,
  });
}
