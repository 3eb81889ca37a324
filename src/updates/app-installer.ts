/** The build of the app that runs, as the device knows it. */
export interface InstalledAppInfo {
  versionName: string;
  versionCode: number;
  /** Digests of the certificates that signed it, as lower-case hex; none where builds aren't signed. */
  signers: readonly string[];
  /** The kinds of builds that run here, the best one first. */
  abis: readonly string[];
}

/** What a downloaded file says of the build in it. */
interface PackageFacts {
  package: string;
  versionCode: number;
  signers: readonly string[];
}

export interface InstallResult {
  status: 'ok' | 'cancelled' | 'failed';
  /** Why it failed, in the numbers of Android's installer; 0 when that is unknown. */
  code: number;
}

/** Puts another build in the place of the one that runs. */
export interface AppInstaller {
  installed(): Promise<InstalledAppInfo>;
  /** Null when the file is no build of an app. */
  packageFacts(file: Blob): Promise<PackageFacts | null>;
  canInstall(): Promise<boolean>;
  /** Leads to where the user allows it. */
  openInstallSettings(): Promise<void>;
  /** Where that goes well the app may end before it hears of it. */
  install(file: Blob): Promise<InstallResult>;
  /** How an installation went that has ended the last run; told once, and null where there was none. */
  finished(): Promise<InstallResult | null>;
}
