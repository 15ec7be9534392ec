/** Pure helpers for every process and the page. */
export * from './addresses';
export * from './certificateNames';
export * from './cidAddress';
export * from './extensions';
export * from './folderNames';
export * from './format';
export * from './getAvatarStyle';
export * from './getSignFormat';
export * from './lists';
export * from './mailAccounts';
export * from './mailFlags';
export * from './pageNumbers';
export * from './toolbar';
export * from './uuidv4';
