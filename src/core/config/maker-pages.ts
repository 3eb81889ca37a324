/** A build holds what it was given. The server isn't built, and is told when it starts. */
const { VITE_MAKER_SITE } = import.meta.env ?? process.env;

/** The maker's own web site, with what a store agrees to. */
const makerSite = (VITE_MAKER_SITE || 'https://kovani.example').replace(/\/+$/, '');

export const termsPage = `${makerSite}/syarat-layanan`;
export const privacyPage = `${makerSite}/kebijakan-privasi`;
/** For customers of a store who have a workshop of their own. */
export const invitePage = `${makerSite}/bengkel`;
/** Where customers see what they owe, each under a code of their own. */
export const debtPages = `${makerSite}/utang/c/`;
/** For who would like to keep such a book too; as short as people type it. */
export const debtBookPage = `${makerSite.replace('https://', '')}/utang`;
