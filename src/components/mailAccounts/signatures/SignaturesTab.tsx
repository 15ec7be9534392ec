/**
 * Renders nothing; the account id is accepted but not read.
 */
export const SignaturesTab = ({ accountId: _ }: { readonly accountId: number }) => null;
