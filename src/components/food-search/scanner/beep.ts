/** Plays a short tone for a barcode that was read. If the device can't play it, nothing happens. */
export function playScanBeep(): void {
  try {
    const audio = new AudioContext();
    const end = audio.currentTime + 0.15;
    const volume = audio.createGain();
    volume.gain.setValueAtTime(0.4, audio.currentTime);
    volume.gain.exponentialRampToValueAtTime(0.001, end);
    const tone = audio.createOscillator();
    tone.frequency.value = 1046;
    tone.connect(volume).connect(audio.destination);
    tone.onended = () => void audio.close();
    tone.start();
    tone.stop(end);
  } catch {}
}
