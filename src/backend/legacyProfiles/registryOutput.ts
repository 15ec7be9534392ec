/** A value as the registry holds it: a text, a switch, or the last digit of a number. */
export type RegistryValue = string | boolean;
export type RegistryProfile = ReadonlyMap<string, RegistryValue>;

const PROFILE_KEY = /^HKEY_CURRENT_USER\\SOFTWARE\\VELK Fenwise\\OstrelDesktop\\\w+\\\{.{36}\}$/;
const VALUE = /^\s*(.+?)\s+REG_(\w+)\s*(.*)$/;

/** Numbers of which the digit itself counts. */
const DIGITS: ReadonlySet<string> = new Set(['TimeStampTypes', 'SignatureType']);

/** The profiles in what the system's registry program prints: each a key of its own, without the keys below it. */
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

/** Numbers are printed as "0x3". */
export function checkUniqueValue(propertyKey: string, value: string): RegistryValue {
  const digit = value.slice(-1);
  return DIGITS.has(propertyKey) ? digit : /[1-9]/.test(digit);
}
