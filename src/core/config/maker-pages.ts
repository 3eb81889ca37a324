/** The maker's own web site, with what a store agrees to. */
const makerSite = 'https://kovani.example';

export const termsPage = `${makerSite}/syarat-layanan`;
export const privacyPage = `${makerSite}/kebijakan-privasi`;
/** For customers of a store who have a workshop of their own. */
export const invitePage = `${makerSite}/bengkel`;
