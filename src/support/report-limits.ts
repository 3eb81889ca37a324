export const mostPictures = 3;
export const mostPhotoBytes = 8 * 1024 * 1024;
/** Of a report, and of a reply. */
export const mostLetters = 2000;
