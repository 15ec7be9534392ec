import { useTheme } from '@mui/material/styles';
import { HardDrive } from 'lucide-react';

const NOTE = `Это письмо было удалено с почтового сервера и хранится только на данном устройстве.
Список всех писем, хранящихся локально, доступен в папке «Сохранённые письма»`;

/** The letter's only copy is here. */
export function LocalOnlyNote() {
  const { look } = useTheme();
  return (
    <span role="img" aria-label={NOTE} data-tip={NOTE} style={{ display: 'flex' }}>
      <HardDrive size={18} color={look.icon.quiet} aria-hidden />
    </span>
  );
}
