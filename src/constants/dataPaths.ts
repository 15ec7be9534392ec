/** Every folder and file of the workstation, as full paths. */
export type DataPaths = ReturnType<typeof dataPaths>;

interface Place {
  /** The folder that holds the data folder. */
  readonly home: string;
  /** `own` is a folder in the data folder, for when the usual one cannot be had. */
  readonly temp: (own: string) => string;
  readonly join: (...parts: string[]) => string;
  readonly beta: boolean;
}

export function dataPaths({ home, temp, join, beta }: Place) {
  const OSTREL_DIR = join(home, '.Ostrel');
  const PATH_TO_APP_DATA_DIR = join(OSTREL_DIR, beta ? 'Quorvex ZODE beta' : 'Quorvex ZODE 3');
  const inData = (...parts: string[]) => join(PATH_TO_APP_DATA_DIR, ...parts);
  const name = beta ? 'quorvex_zode_beta' : 'quorvex_zode';
  return {
    HOME_DIR: home,
    /** One subfolder for each operation or tab; gone when the program quits. */
    TEMP_DIR: temp(inData('temp')),
    /** Holds the data folders of all generations of the product. */
    OSTREL_DIR,
    PATH_TO_APP_DATA_DIR,
    /** Schemas of powers of attorney. */
    XSD_DIR: inData('xsd'),
    DEFAULT_DOCUMENTS_DIR: inData('Documents'),
    PATH_TO_LOG_DIR: inData('logs'),
    PATH_TO_LOG_FILE: inData('logs', `${name}.log`),
    PATH_TO_DB_DIR: inData('db'),
    PATH_TO_DB_FILE: inData('db', `${name}.db`),
    /** Stands here as long as there should be a database. */
    PATH_TO_DB_MARK: inData('db.made'),
    /** Attachments of stored letters. */
    DEFAULT_ATTACHMENTS_DIR: inData('Attachments'),
    /** Sources of stored letters. */
    DEFAULT_MESSAGES_DIR: inData('Messages'),
    /** Results that web services are being sent. */
    UNDELIVERED_DIR: inData('Undelivered'),
    /** Certificate requests. */
    DEFAULT_REQUESTS_DIR: inData('Requests'),
    /** Templates of certificate requests. */
    DEFAULT_TEMPLATES_SERT_DIR: inData('Templates'),
    /** Certificates, revocation lists and key containers. */
    PROVIDER_DIR: inData('provider'),
    /** Seals passwords and private keys at rest. */
    PATH_TO_SECRET_KEY: inData('secret.key'),
    OSTREL_CRYPTO_LOG_MAIN: inData(`${name}_crypto_main.log`),
    OSTREL_CRYPTO_LOG_BACK: inData(`${name}_crypto_back.log`),
  } as const;
}
