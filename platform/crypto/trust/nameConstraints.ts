import type { CertificateData } from '../x509/certificate';
import type { NameConstraints } from '../x509/extensions';
import type { GeneralName } from '../x509/generalNames';
import { nameKey, readName } from '../x509/names';

const EMAIL_ADDRESS = '1.2.840.113549.1.9.1';

/** All names that a certificate claims for its holder. */
function namesOf({ subject, subjectAltNames }: CertificateData): GeneralName[] {
  const names = [...subjectAltNames];
  if (nameKey(subject) !== '') names.push({ kind: 'directory', name: subject });
  const emails = readName(subject).filter(({ type }) => type === EMAIL_ADDRESS);
  return [...names, ...emails.map(({ value }) => ({ kind: 'email', text: value }) as const)];
}

/** RFC 5280, 4.2.1.10: whether a CA's name constraints allow all names of a certificate below it. */
export function allowsNames({ permitted, excluded }: NameConstraints, certificate: CertificateData): boolean {
  return namesOf(certificate).every((name) => {
    const isAlike = (rule: GeneralName): boolean => rule.kind === name.kind;
    const [allowed, forbidden] = [permitted.filter(isAlike), excluded.filter(isAlike)];
    // Names of other kinds cannot be compared, so any constraint on them counts as violated.
    if (name.kind === 'other') return allowed.length === 0 && forbidden.length === 0;
    return (
      (allowed.length === 0 || allowed.some((rule) => isWithin(name, rule, false))) &&
      !forbidden.some((rule) => isWithin(name, rule, true))
    );
  });
}

/**
 * Whether `rule` covers `name`. Returns `unclear` if the name cannot be parsed: callers pass false for permitted names
 * and true for excluded ones, so that such a name is forbidden.
 */
function isWithin(name: GeneralName, rule: GeneralName, unclear: boolean): boolean {
  if (name.kind === 'directory' && rule.kind === 'directory') {
    const [whole, start] = [nameKey(name.name), nameKey(rule.name)];
    return start === '' || whole === start || whole.startsWith(`${start},`);
  }
  if (name.kind === 'ip' && rule.kind === 'ip') {
    const { address } = name;
    const mask = rule.address.subarray(address.length);
    return (
      mask.length === address.length && address.every((byte, i) => !((byte ^ rule.address[i]!) & mask[i]!))
    );
  }
  if (!('text' in name && 'text' in rule)) return unclear;
  const wanted = rule.text.toLowerCase();
  switch (name.kind) {
    case 'dns':
      return isHostWithin(name.text.toLowerCase(), wanted, true);
    case 'uri': {
      const host = URL.canParse(name.text) ? new URL(name.text).hostname.toLowerCase() : '';
      return host === '' ? unclear : isHostWithin(host, wanted, false);
    }
    case 'email': {
      const at = name.text.lastIndexOf('@');
      const host = name.text.slice(at + 1).toLowerCase();
      if (!wanted.includes('@')) return isHostWithin(host, wanted, false);
      return (
        name.text.slice(0, at) === rule.text.slice(0, rule.text.lastIndexOf('@')) &&
        wanted.endsWith(`@${host}`)
      );
    }
  }
}

/**
 * The rule ".example.com" allows only subdomains. "example.com" allows this host and, with `withSubdomains`, its
 * subdomains.
 */
function isHostWithin(host: string, rule: string, withSubdomains: boolean): boolean {
  if (rule === '' || host === rule) return true;
  const below = rule.startsWith('.') ? rule : `.${rule}`;
  return (withSubdomains || rule.startsWith('.')) && host.endsWith(below);
}
