import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';

/** The letter that is selected in the list, or its conversation. */
export const LetterPanel = () => <EmptyTabPlaceholder tab="messagesInfo" />;
