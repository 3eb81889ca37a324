import { AppError, errorText, hasCode } from '../core/errors.ts';
import { appIdentity } from '../core/identity.ts';
import { isRecent, nowIso } from '../core/time.ts';
import type { SendRequest } from '../platform/http.ts';
import type { AppInstaller, InstalledAppInfo } from './app-installer.ts';
import { evaluateUpdate, type UpdateDecision } from './decision.ts';
import { type DownloadTools, downloadUpdateFile, openWholeFile } from './download.ts';
import { fetchUpdateFeed, type UpdateChannel, type UpdateFile, updateFileUrl } from './feed.ts';
import { isBrokenFile, resultText } from './install-result.ts';
import { prefsOfChannel, type UpdatePrefs } from './update-prefs.ts';
import { verifyUpdatePackage } from './verify-package.ts';

type UpdatePhase = 'idle' | 'checking' | 'downloading' | 'verifying' | 'installing' | 'needPermission';

/** What the app does about an update at this moment. */
export type UpdateAction = 'nothing' | 'wait' | 'block' | 'offer';

export interface UpdateState {
  prefs: UpdatePrefs;
  /** Null until the device was asked. */
  installed: InstalledAppInfo | null;
  decision: UpdateDecision | null;
  phase: UpdatePhase;
  /** Bytes of the download. */
  received: number;
  total: number;
  error: string | null;
  info: string | null;
  /** The update takes the place of the whole app. */
  blockShown: boolean;
  /** A check has finished since the app started. */
  checkedThisRun: boolean;
  /** What lies on the device, whole and checked. */
  downloaded: UpdateFile | null;
}

export interface UpdateTools extends DownloadTools {
  installer: AppInstaller;
  sendRequest: SendRequest;
  /** Where releases are published. */
  base: string;
  store: {
    readUpdatePrefs(): Promise<UpdatePrefs>;
    saveUpdatePrefs(prefs: UpdatePrefs): Promise<void>;
    backUpBeforeUpdate(): Promise<void>;
  };
}

const dayMs = 24 * 60 * 60 * 1000;

/** Keeps all that the app knows of its next version, and leads it from the check to the installation. */
export class UpdateController {
  private state: UpdateState = {
    prefs: prefsOfChannel('stable'),
    installed: null,
    decision: null,
    phase: 'idle',
    received: 0,
    total: 0,
    error: null,
    info: null,
    blockShown: false,
    checkedThisRun: false,
    downloaded: null,
  };
  private readonly watchers = new Set<() => void>();
  private check = Promise.resolve();
  private download = new AbortController();
  private isAttended = false;

  constructor(private readonly tools: UpdateTools) {}

  current = (): UpdateState => this.state;

  watch = (watcher: () => void): (() => void) => {
    this.watchers.add(watcher);
    return () => this.watchers.delete(watcher);
  };

  /** Remembers what the last run knew. */
  async start(): Promise<void> {
    this.change({ prefs: await this.tools.store.readUpdatePrefs() });
    await this.evaluateSavedFeed();
    const result = await this.tools.installer.finished();
    if (result) this.change(resultText(result));
  }

  /** What the last check has found is known without a connection. */
  async evaluateSavedFeed(): Promise<void> {
    const installed = await this.installedAppInfo();
    const { lastFeed } = this.state.prefs;
    if (lastFeed) this.change({ decision: evaluateUpdate(lastFeed, installed) });
  }

  async installedAppInfo(): Promise<InstalledAppInfo> {
    const installed = this.state.installed ?? (await this.tools.installer.installed());
    this.change({ installed });
    return installed;
  }

  /** The app's own check: after each start, and then once a day. */
  async checkIfDue(): Promise<void> {
    const { checkedThisRun, prefs } = this.state;
    if (checkedThisRun && isWithinDay(prefs.lastCheckAt)) return;
    await this.checkForUpdate({ showErrors: false });
  }

  async checkForUpdate({ showErrors } = { showErrors: true }): Promise<void> {
    if (!this.isFree()) return;
    this.check = this.readRelease(showErrors);
    await this.check;
  }

  updateActionNow(isBusy: boolean): UpdateAction {
    const { decision, prefs } = this.state;
    if (!decision || decision.kind === 'none') return 'nothing';
    if (isBusy) return 'wait';
    if (decision.kind === 'forced') return 'block';
    const isPutOff = prefs.postponedVersion === decision.feed.version && isWithinDay(prefs.postponedAt);
    return isPutOff ? 'nothing' : 'offer';
  }

  async postponeUpdate(): Promise<void> {
    const { decision } = this.state;
    if (decision) await this.changePrefs({ postponedVersion: decision.feed.version, postponedAt: nowIso() });
  }

  markBlockShown(): void {
    this.change({ blockShown: true });
  }

  async setChannel(channel: UpdateChannel): Promise<void> {
    if (channel === this.state.prefs.channel || !this.isFree()) return;
    this.change({ decision: null, error: null, info: null, phase: 'idle', received: 0, total: 0, blockShown: false });
    await this.changePrefs(prefsOfChannel(channel));
  }

  /**
   * The user has the update in view, until the returned function is called. Only then is it installed: that ends this
   * run of the app, and whoever has gone on working would lose what was begun.
   */
  attend(): () => void {
    this.isAttended = true;
    return () => {
      this.isAttended = false;
    };
  }

  /** Fetches what the last check has found, and goes on to install it. */
  async downloadUpdate(): Promise<void> {
    // Who wants the update while the app is still looking has said so already.
    await this.check;
    const { decision, prefs } = this.state;
    if (!decision?.file || decision.kind === 'none' || !this.isFree()) return;
    const { file, signerWarning } = decision;
    if (signerWarning !== null) {
      this.change({ error: signerWarning });
      return;
    }
    this.download = new AbortController();
    this.change({ info: null, error: null, received: 0, total: file.size, phase: 'downloading' });
    try {
      const address = updateFileUrl(this.tools.base, prefs.channel, file).href;
      const content = await downloadUpdateFile(this.tools, address, file, this.download.signal, this.tellProgress);
      this.change({ phase: 'verifying' });
      await verifyUpdatePackage(this.tools, await this.installedAppInfo(), content, file);
      this.change({ phase: 'idle', downloaded: file });
    } catch (error) {
      const isCancelled = hasCode(error, 'UPDATE_CANCELLED');
      const text = messageOf(error, 'Pembaruan gagal');
      this.change({ phase: 'idle', ...(isCancelled ? { info: text } : { error: text }) });
      return;
    }
    if (this.isAttended) await this.installDownloaded();
  }

  cancelDownload(): void {
    this.download.abort();
  }

  async installDownloaded(): Promise<void> {
    if (!this.isFree()) return;
    this.change({ phase: 'verifying' });
    try {
      await this.install();
    } catch (error) {
      this.change({ phase: 'idle', error: messageOf(error, 'Pembaruan gagal') });
    }
  }

  async openInstallSettings(): Promise<void> {
    await this.tools.installer.openInstallSettings();
  }

  /** For whoever comes back from the settings, where they have allowed it. */
  async resumePendingInstall(): Promise<void> {
    if (this.state.phase !== 'needPermission' || !(await this.tools.installer.canInstall())) return;
    await this.installDownloaded();
  }

  private async install(): Promise<void> {
    const { installer, files, store } = this.tools;
    const file = this.state.decision?.file;
    // The file may be of an older release, or of the other channel.
    const content = isReadyToInstall(this.state) && file ? await openWholeFile(files, file.name, file) : null;
    if (!content || !file) {
      this.change({ phase: 'idle', downloaded: null });
      return this.downloadUpdate();
    }
    if (!(await installer.canInstall())) {
      this.change({ phase: 'needPermission' });
      return;
    }
    this.change({ phase: 'installing', error: null });
    await store.backUpBeforeUpdate();
    const result = await installer.install(content);
    if (isBrokenFile(result)) {
      await files.remove(file.name);
      this.change({ downloaded: null });
    }
    this.change({ phase: 'idle', ...resultText(result) });
  }

  private async readRelease(showErrors: boolean): Promise<void> {
    this.change({ info: null, error: null, phase: 'checking' });
    try {
      await this.readFeed();
    } catch (error) {
      if (hasCode(error, 'UPDATE_NO_RELEASE')) await this.forgetRelease();
      else if (showErrors) this.change({ error: messageOf(error, 'Tidak bisa memeriksa pembaruan') });
    } finally {
      this.change({ phase: 'idle', checkedThisRun: true });
    }
  }

  private async readFeed(): Promise<void> {
    const { sendRequest, base } = this.tools;
    const installed = await this.installedAppInfo();
    const feed = await fetchUpdateFeed(sendRequest, base, this.state.prefs.channel, appIdentity.appId);
    const decision = evaluateUpdate(feed, installed);
    await this.changePrefs({ lastCheckAt: nowIso(), lastFeed: feed });
    this.change({
      decision,
      blockShown: this.state.blockShown && decision.kind === 'forced',
      info: decision.kind === 'none' ? `Aplikasi sudah versi terbaru (${installed.versionName}).` : null,
    });
  }

  private async forgetRelease(): Promise<void> {
    this.change({ decision: null, blockShown: false, info: 'Aplikasi sudah versi terbaru.' });
    await this.changePrefs({ lastCheckAt: nowIso(), lastFeed: null });
  }

  /** Nothing else is under way. */
  private isFree = (): boolean => isFree(this.state);

  /** A hundred times for each download: whoever watches draws it anew each time. */
  private tellProgress = (received: number, total: number): void => {
    const news = received - this.state.received;
    if (received === total || news < 0 || news >= total / 100) this.change({ received, total });
  };

  private async changePrefs(changes: Partial<UpdatePrefs>): Promise<void> {
    const prefs = { ...this.state.prefs, ...changes };
    this.change({ prefs });
    await this.tools.store.saveUpdatePrefs(prefs);
  }

  private change(changes: Partial<UpdateState>): void {
    this.state = { ...this.state, ...changes };
    for (const watcher of this.watchers) watcher();
  }
}

/** Whether a check, a download or another channel may begin. */
export const isFree = ({ phase }: UpdateState): boolean => phase === 'idle' || phase === 'needPermission';

/** Whether what is on offer lies on the device already. */
export const isReadyToInstall = ({ downloaded, decision }: UpdateState): boolean =>
  downloaded !== null && downloaded.sha256 === decision?.file?.sha256;

const isWithinDay = (time: string | null): boolean => isRecent(time, dayMs);

const messageOf = (error: unknown, whatFailed: string): string =>
  error instanceof AppError ? error.message : `${whatFailed}: ${errorText(error)}`;
