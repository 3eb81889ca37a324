/** With this line, and an address below it, a store's customers hear of the app. */
export const inviteSentence = 'Usahamu juga bisa pakai Kovani.';

export const onlyOwnerChangesInvite = 'Hanya Pemilik yang bisa mengubah setelan ini.';
