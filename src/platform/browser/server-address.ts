/** The address of the server for syncing, support and the public map; the app works without it. */
export const serverAddress = import.meta.env.VITE_SERVER_ADDRESS ?? self.location.origin;

/** Where customers find a shop, as people read it: the server's name. */
export const publicSite = new URL(serverAddress).host;
