import { IconButton } from '../../../components/IconButton';
import { useBusy } from '../../../components/useBusy';
import { useIsOpen } from '../../../components/useIsOpen';
import { useTranslation } from '../../../i18n';
import { showAlert, showFailure } from '../../../store/dialogs';
import { markdownToChat, summarizeChat } from '../../ai/aiService';
import type { NameOf } from '../openChat/useChatDetails';
import { readTranscript } from './transcript';

const MOST_TEXTS = 150;

type Props = { conversationId: string; nameOf: NameOf };

/** Tells in short what a chat was about. */
export function SummariseButton({ conversationId, nameOf }: Props) {
  const { t } = useTranslation();
  const [isBusy, run] = useBusy();
  const isOpen = useIsOpen();

  async function summarise(): Promise<void> {
    try {
      const lines = await readTranscript(conversationId, nameOf, MOST_TEXTS);
      if (lines.length < 2)
        return showAlert(
          t('chat', 'nothingToSummarise'),
          t('chat', 'notEnoughText'),
        );
      const summary = markdownToChat(await summarizeChat(lines));
      if (isOpen.current)
        showAlert(t('chat', 'chatSummary'), summary.replaceAll('*', ''), [], {
          isText: true,
        });
    } catch (error) {
      if (isOpen.current) showFailure(t('chat', 'summariseFailed'), error);
    }
  }

  return (
    <IconButton
      variant="narrow"
      icon="sparkles-outline"
      label={t('conversation', 'summarise')}
      busy={isBusy}
      onPress={() => run(summarise)}
    />
  );
}
