import { useBusy } from '../../components/useBusy';
import { leftToRight } from '../../utils/leftToRight';
import {
  DOCUMENT_LABELS,
  type PendingVerification,
  reviewVerification,
} from '../verification/identityVerification';
import { DashboardCard, Decision, Line } from './DashboardCard';
import { DocumentPhotos } from './DocumentPhotos';
import {
  askInEnglish,
  showFailureInEnglish,
  toastInEnglish,
} from './inEnglish';
import { dayOf } from './readings';

/** The person reads the chosen one, in their own language. */
const REFUSALS = [
  'The photo is blurry or unreadable.',
  'The document is cut off: all four corners must be visible.',
  'The name does not match your profile.',
  'The document has expired.',
  'The selfie does not match the document.',
];

type Props = {
  request: PendingVerification;
  onDecided: (isAccepted: boolean) => void;
  /** The person or the request has changed since it was listed. */
  onRefused: () => void;
};

export function IdentityRequest({ request, onDecided, onRefused }: Props) {
  const [isBusy, run] = useBusy();
  const { displayName, username, phone, documentType, createdAt } = request;

  const decide = (refusal?: string) =>
    run(async () => {
      const isAccepted = refusal === undefined;
      try {
        await reviewVerification(request, isAccepted, refusal);
      } catch (error) {
        showFailureInEnglish('Could not save', error);
        onRefused();
        return;
      }
      if (isAccepted) toastInEnglish(`${displayName} is verified.`, 'success');
      else toastInEnglish('Request rejected.');
      onDecided(isAccepted);
    });
  const askWhy = () =>
    askInEnglish(
      'Reason for rejecting',
      'The person sees this reason and can send a new photo.',
      [
        ...REFUSALS.map((text) => ({
          text,
          icon: 'close-circle-outline' as const,
          onPress: () => decide(text),
        })),
        { text: 'Cancel', style: 'cancel' },
      ],
    );

  const facts = [
    `@${username}`,
    phone && `+${phone.replace(/^\+/, '')}`,
    DOCUMENT_LABELS[documentType],
    dayOf(createdAt),
  ];
  return (
    <DashboardCard>
      <Line tone="strong">{leftToRight(displayName)}</Line>
      <Line>{facts.filter(Boolean).join(' · ')}</Line>
      <DocumentPhotos request={request} />
      <Decision
        no={{ label: 'Reject', onPress: askWhy }}
        yes={{ label: 'Accept', onPress: () => decide() }}
        isBusy={isBusy}
      />
    </DashboardCard>
  );
}
