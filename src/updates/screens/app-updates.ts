import { useSyncExternalStore } from 'react';
import { downloadFiles } from '../../platform/browser/download-files.ts';
import { sendRequest, startDownload } from '../../platform/browser/http.ts';
import { call } from '../../screen_pieces/call.ts';
import { webInstaller } from '../browser/web-installer.ts';
import { UpdateController, type UpdateState } from '../update-controller.ts';

/** For the whole run of the app. */
export const updates = new UpdateController({
  installer: webInstaller,
  files: downloadFiles,
  sendRequest,
  startDownload,
  base: import.meta.env.VITE_UPDATE_ADDRESS ?? new URL('/updates/', window.location.origin).href,
  store: call.updates,
});

/** Draws anew when this part of the state has changed. */
export const useUpdates = <Part>(select: (state: UpdateState) => Part): Part =>
  useSyncExternalStore(updates.watch, () => select(updates.current()));
