/** Choices for the encryption of a mail connection. The database stores these texts, so they must not change. */
export const ENCRYPTIONS = {
  none: 'Не использовать',
  startTls: 'SSL/TLS при обнаружении',
  tls: 'SSL/TLS принудительно',
} as const;

interface MailProvider {
  readonly imapHost: string;
  readonly smtpHost: string;
  readonly pop3Host: string;
  /** Ports and encryptions. If undefined, the defaults for implicit TLS are used. */
  readonly imapPort?: string;
  readonly smtpPort?: string;
  readonly pop3Port?: string;
  readonly imapSecurity?: string;
  readonly smtpSecurity?: string;
  readonly pop3Security?: string;
}

/** Servers of public mail services, by the domain of the e-mail address. */
export const MAIL_PROVIDER_PRESETS: Readonly<Record<string, MailProvider>> = {
  'yandex.ru': { imapHost: 'imap.yandex.ru', smtpHost: 'smtp.yandex.ru', pop3Host: 'pop.yandex.ru' },
  'mail.ru': { imapHost: 'imap.mail.ru', smtpHost: 'smtp.mail.ru', pop3Host: 'pop.mail.ru' },
  'rambler.ru': { imapHost: 'imap.rambler.ru', smtpHost: 'smtp.rambler.ru', pop3Host: 'pop.rambler.ru' },
  'gmail.com': { imapHost: 'imap.gmail.com', smtpHost: 'smtp.gmail.com', pop3Host: 'pop.gmail.com' },
  'outlook.com': {
    imapHost: 'outlook.office365.com',
    smtpHost: 'smtp-mail.outlook.com',
    pop3Host: 'outlook.office365.com',
    smtpPort: '587',
    smtpSecurity: ENCRYPTIONS.startTls,
  },
  'yahoo.com': {
    imapHost: 'imap.mail.yahoo.com',
    smtpHost: 'smtp.mail.yahoo.com',
    pop3Host: 'pop.mail.yahoo.com',
    smtpPort: '587',
    smtpSecurity: ENCRYPTIONS.startTls,
  },
};

/** E-mail domains that use the mail servers of another domain in `MAIL_PROVIDER_PRESETS`. */
export const MAIL_DOMAIN_ALIASES: Readonly<Record<string, string>> = {
  'bk.ru': 'mail.ru',
  'inbox.ru': 'mail.ru',
  'internet.ru': 'mail.ru',
  'list.ru': 'mail.ru',
  'narod.ru': 'yandex.ru',
  'ya.ru': 'yandex.ru',
  'yandex.by': 'yandex.ru',
  'yandex.com': 'yandex.ru',
  'yandex.kz': 'yandex.ru',
  'yandex.ua': 'yandex.ru',
  'Gmail.com': 'gmail.com',
  'hotmail.co.uk': 'outlook.com',
  'hotmail.com': 'outlook.com',
  'hotmail.de': 'outlook.com',
  'hotmail.es': 'outlook.com',
  'hotmail.fr': 'outlook.com',
  'hotmail.it': 'outlook.com',
  'live.co.uk': 'outlook.com',
  'live.com': 'outlook.com',
  'live.de': 'outlook.com',
  'live.fr': 'outlook.com',
  'live.it': 'outlook.com',
  'live.nl': 'outlook.com',
  'live.ru': 'outlook.com',
  'msn.com': 'outlook.com',
  'outlook.de': 'outlook.com',
  'outlook.fr': 'outlook.com',
};
