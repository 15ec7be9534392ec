/**
 * Describes the machine, the installed package and the crypto provider; either half may be absent,
 * so readers must check each before using its fields.
 */
export interface SystemInformation {
  readonly systemInfo?: {
    readonly type: string;
    readonly platform: string;
    readonly arch: string;
    readonly packageType: 'msi' | 'pkg' | 'deb' | 'rpm';
    readonly hostname: string;
  };
  readonly providerInfo?: {
    /**
     * The one required field of this part: the versions may be undefined even when it is true.
     */
    readonly isCspAvailable: boolean;
    readonly cspVersion?: string;
    readonly cspVersionPKZI?: string;
    readonly cspVersionSKZI?: string;
    readonly cspSecurityLvl?: string;
    readonly cadesEnabled?: boolean;
    /** Whether the program can request time stamps (`tspStatus`) and OCSP responses (`ocspStatus`). */
    readonly tspStatus?: boolean;
    readonly ocspStatus?: boolean;
  };
}
