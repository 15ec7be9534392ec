export const MailingsTab = ({ accountId: _ }: { readonly accountId: number }) => null;
