import type { UserState } from '../../store/user/userState';

type SystemInfo = UserState['aboutInfo']['systemInfo'];

/** Labels and values for the page. */
export const systemFacts = ({ arch, packageType, platform, type }: SystemInfo) =>
  [
    ['Архитектура', arch],
    ['Тип', packageType],
    ['Платформа', platform],
    ['Тип ОС', type],
  ] as const;

/** The system information as plain text, which the user can save to a file or send to the support team. */
export const systemInfoText = (info: SystemInfo): string =>
  systemFacts(info)
    .map(([label, value]) => `${label} - ${value};`)
    .join('\r\n');
