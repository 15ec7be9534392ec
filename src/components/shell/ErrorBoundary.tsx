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
  /** If the content fails, nothing is shown in its place. For dialogs and small elements. */
  readonly isSilent?: boolean;
  /** Identifies the content, for instance by the route of a tab. When it changes, the error is reset. */
  readonly subject?: string;
}

/** Catches rendering errors, so that an error in one part of the window does not take down the others. */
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
