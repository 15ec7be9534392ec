/*
 * Lays out the top strip: the logo button, the open tabs, a spacer that keeps at least 24 pixels
 * free, and the window buttons if the window is frameless. The logo acts as a tab for the start
 * page, which the store represents as `currentTab` -1.
 */
import ButtonBase from '@mui/material/ButtonBase';
import { styled } from '@mui/material/styles';
import { CircleAlert } from 'lucide-react';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import { AppTooltip } from '../../common/text/AppTooltip';
import { Logo } from '../Logo';
import { TabStrip } from './TabStrip';
import { WindowButtons } from './WindowButtons';

const Bar = styled('div')(({ theme: { look } }) => ({
  flex: 'none',
  display: 'flex',
  height: look.size.tabStrip,
  backgroundColor: look.surface.strip,
  userSelect: 'none',
}));

/**
 * The button sits at the bottom of the strip, and its bottom padding lifts the logo to the middle
 * of the whole strip. With a strip of 40 and a tab of 34, the padding is 6, so the logo is centred
 * at 6 + 28 / 2 = 20.
 */
const LogoButton = styled(ButtonBase)(({ theme: { look, palette } }) => ({
  position: 'relative',
  flex: 'none',
  alignSelf: 'flex-end',
  width: look.size.logoWidth,
  height: look.size.tab,
  paddingBottom: look.size.tabStrip - look.size.tab,
  borderRadius: `${look.radius.floating}px ${look.radius.floating}px 0 0`,
  color: palette.primary.main,
  '&:hover': { color: palette.primary.dark },
  '&[aria-pressed=true]': { backgroundColor: look.surface.shell },
  '&.Mui-focusVisible': { outlineOffset: look.focus.offsetInside },
  '& .mark': {
    position: 'absolute',
    right: 14,
    top: 0,
    borderRadius: '50%',
    backgroundColor: look.surface.strip,
    color: palette.error.main,
  },
}));

/** The strip at the top of the window. Users also move the window by dragging it. */
export const TabBar = () => {
  const dispatch = useAppDispatch();
  const isStartPage = useAppSelector(({ user }) => user.currentTab === -1);
  // The mark follows the home tab's errors and disappears while the start page is shown.
  const isMarked = useAppSelector(({ user }) => user.homeTab.hasNewError) && !isStartPage;
  return (
    <Bar id="tabBar" data-window-drag>
      <AppTooltip title="О программе">
        <LogoButton
          aria-pressed={isStartPage}
          aria-label={isMarked ? 'О программе: есть новые ошибки' : 'О программе'}
          onClick={() => dispatch(userActions.setCurrentTab(-1))}
        >
          <Logo />
          {isMarked && <CircleAlert className="mark" size={14} strokeWidth={2} />}
        </LogoButton>
      </AppTooltip>
      <TabStrip />
      <div style={{ flex: '1 0 24px' }} />
      {window.quorvex.isFrameless && <WindowButtons />}
    </Bar>
  );
};
