/** GET /api/v1/sync/push-key */
export interface PushKeyAnswer {
  /** By this a browser knows the messages of this server, in base64url; null when it can't send any. */
  key: string | null;
}

/** POST /api/v1/sync/push-token; an empty one withdraws it. */
export interface PushTokenRequest {
  /** What a browser has subscribed to, as JSON: where it gets its messages, and how they are encrypted for it. */
  token: string;
  /** Whether the signed-in user takes payments. */
  cashier?: boolean;
}

/** What comes to the device as a push message. Its notice can be read on a locked phone: it never says about whom. */
export interface PushedNews {
  title: string;
  text: string;
  /** What the app opens. */
  data: { type: 'workshop_approval'; order_id: string } | { type: 'support_reply'; number: string };
}
