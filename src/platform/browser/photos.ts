import type { TakePhoto } from '../photos.ts';
import { chooseFile } from './choose-file.ts';

export const takePhoto: TakePhoto = async ({ source, longestSide, quality, onChosen }) => {
  const file = await chooseFile({ accept: 'image/*', fromCamera: source === 'CAMERA' });
  if (!file || file.size === 0) return null;
  onChosen?.();
  const image = await createImageBitmap(file);
  const scale = Math.min(1, longestSide / Math.max(image.width, image.height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(image.width * scale);
  canvas.height = Math.round(image.height * scale);
  const drawing = canvas.getContext('2d') as CanvasRenderingContext2D;
  drawing.imageSmoothingQuality = 'high';
  // A JPEG has no transparency: without a ground, a QR code on none would be black on black.
  drawing.fillStyle = 'white';
  drawing.fillRect(0, 0, canvas.width, canvas.height);
  drawing.drawImage(image, 0, 0, canvas.width, canvas.height);
  image.close();
  // At once: the browser puts off making a blob until nothing moves, for seconds if need be.
  const photo = await fetch(canvas.toDataURL('image/jpeg', quality));
  return new Uint8Array(await photo.arrayBuffer());
};
