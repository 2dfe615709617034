import { Plugin } from '../plugin';

/** What the hand that holds the phone feels. */
export class Haptics extends Plugin {
  readonly name = 'Haptics';
  readonly pulses: string[] = [];
  readonly methods = {
    impact: ({ style }: { style: string }) => void this.pulses.push(style),
  };
}
