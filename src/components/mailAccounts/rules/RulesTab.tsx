/**
 * Renders nothing and ignores the account id that it receives.
 */
export const RulesTab = ({ accountId: _ }: { readonly accountId: number }) => null;
