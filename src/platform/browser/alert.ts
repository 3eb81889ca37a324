const pulse = 200;

/** Reaches somebody who isn't looking at the screen: a short tone, and a pulse where the device has one. */
export function alertStaff(): void {
  navigator.vibrate?.(pulse);
  const sound = new AudioContext();
  const tone = new OscillatorNode(sound, { frequency: 880 });
  tone.connect(new GainNode(sound, { gain: 0.2 })).connect(sound.destination);
  tone.onended = () => void sound.close();
  tone.start();
  tone.stop(sound.currentTime + pulse / 1000);
}
