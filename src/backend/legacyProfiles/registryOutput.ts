/** A value from the registry. Numbers are converted to booleans, except those in `DIGITS`: their last digit is kept as text. */
export type RegistryValue = string | boolean;
export type RegistryProfile = ReadonlyMap<string, RegistryValue>;

const PROFILE_KEY = /^HKEY_CURRENT_USER\\SOFTWARE\\VELK Fenwise\\OstrelDesktop\\\w+\\\{.{36}\}$/;
const VALUE = /^\s*(.+?)\s+REG_(\w+)\s*(.*)$/;

/** Names of numbers that are kept as text, with only their last digit. All other numbers are booleans. */
const DIGITS: ReadonlySet<string> = new Set(['TimeStampTypes', 'SignatureType']);

/** Parses the output of `reg query`. Each profile is a registry key; values of its subkeys are ignored. */
export function convertProfiles(output: string): RegistryProfile[] {
  const profiles: Map<string, RegistryValue>[] = [];
  let isInProfile = false;
  for (const line of output.split('\r\n')) {
    if (line.startsWith('HKEY_')) {
      isInProfile = PROFILE_KEY.test(line);
      if (isInProfile) profiles.push(new Map());
      continue;
    }
    const [, name, type, value = ''] = VALUE.exec(line) ?? [];
    if (!isInProfile || !name) continue;
    const isText = type === 'SZ' || type === 'BINARY';
    profiles.at(-1)!.set(name, isText ? value : checkUniqueValue(name, value));
  }
  return profiles;
}

/** Converts a number that is printed as "0x3": returns its last digit, or for a boolean whether that is not 0. */
export function checkUniqueValue(propertyKey: string, value: string): RegistryValue {
  const digit = value.slice(-1);
  return DIGITS.has(propertyKey) ? digit : /[1-9]/.test(digit);
}
