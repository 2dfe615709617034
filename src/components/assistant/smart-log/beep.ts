import { getSetting } from '@/app/settings';

const LENGTH = 0.08;
const LATE = 200;
let audio: AudioContext | undefined;

/**
 * Plays a short tone, whose pitch tells that a recording begins, ends or is dropped. It is silent
 * if the scanner's beeps are switched off.
 */
export async function playBeep(hertz: number): Promise<void> {
  if (!getSetting('barcodeBeep', true)) return;
  try {
    audio ??= new AudioContext();
    const wanted = performance.now();
    // Browsers delay sound on a page that was never touched. A tone that comes late is left out.
    if (audio.state === 'suspended') await audio.resume();
    if (performance.now() - wanted > LATE) return;
    const begin = audio.currentTime;
    const volume = new GainNode(audio, { gain: 0 });
    volume.gain.setValueAtTime(0, begin);
    volume.gain.linearRampToValueAtTime(0.18, begin + 0.012);
    volume.gain.linearRampToValueAtTime(0, begin + LENGTH);
    const tone = new OscillatorNode(audio, { frequency: hertz });
    tone.connect(volume).connect(audio.destination);
    tone.start();
    tone.stop(begin + LENGTH + 0.02);
  } catch {}
}
