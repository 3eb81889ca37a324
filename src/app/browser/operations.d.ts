import type { Call } from '../../core/door.ts';
import type { Doors } from '../operations.ts';

declare module '../../screen_pieces/call.ts' {
  interface Operations extends Call<Doors> {}
}
