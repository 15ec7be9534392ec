import Button from '@mui/material/Button';
import { styled } from '@mui/material/styles';
import { CircleAlert } from 'lucide-react';
import { Component, type ReactNode } from 'react';

const Message = styled('div')(({ theme: { look, palette, typography } }) => ({
  ...typography.body1,
  flex: 1,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 16,
  backgroundColor: look.surface.paper,
  color: palette.text.secondary,
}));

interface ErrorBoundaryProps {
  readonly children: ReactNode;
  /** Nothing stands in the place of what failed: for dialogs and small things. */
  readonly isSilent?: boolean;
  /** What is drawn, where it changes, such as a tab's route: a fault in one is none in the next. */
  readonly subject?: string;
}

/** A fault in one part of the window takes neither the others with it nor the way out. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { readonly hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError = () => ({ hasFailed: true });

  override componentDidCatch(error: unknown): void {
    console.error(error);
  }

  override componentDidUpdate({ subject }: ErrorBoundaryProps): void {
    if (this.state.hasFailed && subject !== this.props.subject) this.setState({ hasFailed: false });
  }

  override render(): ReactNode {
    if (!this.state.hasFailed) return this.props.children;
    if (this.props.isSilent) return null;
    return (
      <Message role="alert">
        <CircleAlert size={40} strokeWidth={1.25} />
        Не удалось показать эту вкладку
        <Button variant="outlined" onClick={() => this.setState({ hasFailed: false })}>
          Попробовать ещё раз
        </Button>
      </Message>
    );
  }
}
