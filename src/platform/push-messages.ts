/** What the server tells a device by itself, such as that a customer has answered. */
export type PushData = Readonly<Record<string, unknown>>;

export interface PushMessage {
  data: PushData;
  /** The user has tapped the notice of it; otherwise it came while the app was in view. */
  isOpened: boolean;
}

export interface PushMessages {
  /** By what the server that signs with this key reaches this device; null where it can't, or the user doesn't want it. */
  token(serverKey: string): Promise<string | null>;
  /** Of the notice that has opened the app; empty when something else did. */
  launching(): PushData;
  watch(hear: (message: PushMessage) => void): void;
}
