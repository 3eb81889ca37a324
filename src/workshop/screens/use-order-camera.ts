import { useRef } from 'react';
import { usePhotoSource } from '../../screen_pieces/photo-picker.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';

/** Takes pictures of a vehicle for its order, small enough for many of them. */
export function useOrderCamera(keep: (photo: Uint8Array) => Promise<void>, savedText: string) {
  const takeFrom = usePhotoSource({ longestSide: 1280, quality: 0.6 });
  const add = useAction(keep, savedText);
  const adding = useRef<Promise<unknown>>(undefined);
  const takePhoto = async (): Promise<void> => {
    const photo = await takeFrom('CAMERA');
    if (!photo) return;
    // It may be there while the one before it is being saved, and waits for its turn.
    adding.current = Promise.resolve(adding.current).then(() => add.run(photo));
    await adding.current;
  };
  return { takePhoto, busy: add.busy };
}
