interface ConnectionTabProps {
  readonly accountId: number;
  readonly onEdited: (isEdited: boolean) => void;
}

export const ConnectionTab = (_: ConnectionTabProps) => null;
