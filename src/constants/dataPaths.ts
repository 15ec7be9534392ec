/** Full paths of the data folder, the temp folder, and the most important files and folders in the data folder. */
export type DataPaths = ReturnType<typeof dataPaths>;

interface Place {
  /** The user's home folder or, in a portable build, the program folder. */
  readonly home: string;
  /** Returns the temp folder. `own` is the fallback in the data folder, if the shared temp folder cannot be used. */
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
    /** Contains one subfolder for each operation or tab. Deleted when the program quits. */
    TEMP_DIR: temp(inData('temp')),
    /** Contains the data folders of all versions of the program. */
    OSTREL_DIR,
    PATH_TO_APP_DATA_DIR,
    /** XML schemas of powers of attorney. */
    XSD_DIR: inData('xsd'),
    DEFAULT_DOCUMENTS_DIR: inData('Documents'),
    PATH_TO_LOG_DIR: inData('logs'),
    PATH_TO_LOG_FILE: inData('logs', `${name}.log`),
    PATH_TO_DB_DIR: inData('db'),
    PATH_TO_DB_FILE: inData('db', `${name}.db`),
    /**
     * Exists if a database was created. If the database is missing all the same, the program reports it instead of creating a new
     * one.
     */
    PATH_TO_DB_MARK: inData('db.made'),
    DEFAULT_ATTACHMENTS_DIR: inData('Attachments'),
    /** Raw sources of stored letters (.eml files). */
    DEFAULT_MESSAGES_DIR: inData('Messages'),
    /** Copies of results while they are sent to web services, so that they are not lost if the program is killed. */
    UNDELIVERED_DIR: inData('Undelivered'),
    /** Certificate requests. */
    DEFAULT_REQUESTS_DIR: inData('Requests'),
    /** Templates of certificate requests. */
    DEFAULT_TEMPLATES_SERT_DIR: inData('Templates'),
    /** Certificates, CRLs and key containers. */
    PROVIDER_DIR: inData('provider'),
    /** Key that encrypts the stored passwords and private keys. */
    PATH_TO_SECRET_KEY: inData('secret.key'),
    OSTREL_CRYPTO_LOG_MAIN: inData(`${name}_crypto_main.log`),
    OSTREL_CRYPTO_LOG_BACK: inData(`${name}_crypto_back.log`),
  } as const;
}
