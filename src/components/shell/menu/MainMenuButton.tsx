/*
 * Draws the button that opens the main menu and keeps the open state, which `MainMenuPanel` gets
 * as a prop and resets through its callback.
 */
import { Menu } from 'lucide-react';
import { useState } from 'react';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { MainMenuPanel } from './MainMenuPanel';

export const MainMenuButton = () => {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <AppIconButton title="Меню" className="strong" icon={<Menu />} clickAction={() => setIsOpen(true)} />
      <MainMenuPanel isOpen={isOpen} handleCloseRoutesPanel={() => setIsOpen(false)} />
    </>
  );
};
