import { Plugin } from '../plugin';

/** The phone's vibration; tests read what it did. */
export class Haptics extends Plugin {
  readonly name = 'Haptics';
  readonly pulses: string[] = [];
  readonly methods = {
    impact: ({ style }: { style: string }) => void this.pulses.push(style),
  };
}
