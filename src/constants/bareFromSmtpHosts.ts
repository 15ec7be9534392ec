/** Servers that take letters only from the bare address of their sender, without a name. */
export const BARE_FROM_SMTP_HOSTS: readonly string[] = ['smtp.mail.ru'];
