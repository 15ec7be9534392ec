/** SMTP servers that only accept letters whose From header has an address without a name. */
export const BARE_FROM_SMTP_HOSTS: readonly string[] = ['smtp.mail.ru'];
