/** Pure helpers for every process and the page. */
export * from './addresses';
export * from './certificateNames';
export * from './cidAddress';
export * from './extensions';
export * from './format';
export * from './getAvatarStyle';
export * from './getSignFormat';
export * from './lists';
export * from './mailAccounts';
export * from './mailFlags';
export * from './mailFolders';
export * from './objects';
export * from './pageNumbers';
export * from './toolbar';
export * from './trees';
export * from './uuidv4';
export * from './validity';
