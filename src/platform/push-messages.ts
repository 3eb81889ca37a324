/** What the server tells a device by itself, such as that a customer has answered. */
export interface PushMessage {
  data: Readonly<Record<string, unknown>>;
  /** The user has tapped the notice of it; otherwise it came while the app was in view. */
  isOpened: boolean;
}

export interface PushMessages {
  /** By what the server reaches this device; null where it can't. */
  token(): Promise<string | null>;
  watch(hear: (message: PushMessage) => void): void;
}
