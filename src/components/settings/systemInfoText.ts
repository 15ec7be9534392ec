import type { UserState } from '../../store/user/userState';

type SystemInfo = UserState['aboutInfo']['systemInfo'];

/** Labels with their values, as the page shows them. */
export const systemFacts = ({ arch, packageType, platform, type }: SystemInfo) =>
  [
    ['Архитектура', arch],
    ['Тип', packageType],
    ['Платформа', platform],
    ['Тип ОС', type],
  ] as const;

/** The same for a file or a letter. */
export const systemInfoText = (info: SystemInfo): string =>
  systemFacts(info)
    .map(([label, value]) => `${label} - ${value};`)
    .join('\r\n');
