import type { WatchCodes } from '../code-camera.ts';

/** Chromium has it on Android; the types of the web don't know it yet. */
declare class BarcodeDetector {
  detect(source: HTMLVideoElement): Promise<{ rawValue: string }[]>;
}

const pause = 250;

export const watchCodes: WatchCodes<HTMLVideoElement> = async (view, onCode) => {
  if (!('BarcodeDetector' in globalThis)) throw new DOMException('no barcode detector', 'NotSupportedError');
  const stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } });
  const detector = new BarcodeDetector();
  view.srcObject = stream;
  let timer: ReturnType<typeof setTimeout>;
  const look = async () => {
    // Between two pictures, and while the view is covered, there is nothing to look at.
    const codes = await detector.detect(view).catch(() => []);
    if (!stream.active) return;
    if (codes[0]?.rawValue) onCode(codes[0].rawValue);
    timer = setTimeout(look, pause);
  };
  timer = setTimeout(look, pause);
  return () => {
    clearTimeout(timer);
    for (const track of stream.getTracks()) track.stop();
  };
};
