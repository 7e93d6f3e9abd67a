import { useEffect, useRef, useState } from 'react';

import { t } from '../../../i18n';
import { showToast, useToastStore } from '../../../store/toasts';
import { reasonOf } from '../../../utils/reasonOf';
import { AudienceUnknownError, StatusDroppedError } from '../post/postStatus';
import {
  dropStatusDraft,
  newStatusDraft,
  type StatusDraft,
} from '../post/statusDraft';

type Options = {
  onShared: () => void;
  /** The person has to choose first who may see it. */
  onAudienceUnknown: () => void;
};

/** Shares what lies in one composer, which stays open until that is done. */
export function useSharing({ onShared, onAudienceUnknown }: Options) {
  const draft = useRef<StatusDraft | null>(null);
  const [isPosting, setIsPosting] = useState(false);

  async function share(
    post: (draft: StatusDraft) => Promise<void>,
  ): Promise<void> {
    // Why the last try failed is no news any more.
    if (draft.current) useToastStore.getState().hide();
    const shared = (draft.current ??= newStatusDraft());
    const isOpen = () => draft.current === shared;
    setIsPosting(true);
    try {
      await post(shared);
      if (!isOpen()) return;
      draft.current = null;
      onShared();
    } catch (error) {
      if (!isOpen()) return;
      if (error instanceof AudienceUnknownError) onAudienceUnknown();
      else if (!(error instanceof StatusDroppedError))
        showToast(reasonOf(error, t('updates', 'postFailed')), 'error');
    }
    setIsPosting(false);
  }

  /** The composer closes: nothing of it may appear later. */
  function drop(): void {
    if (draft.current) dropStatusDraft(draft.current);
    draft.current = null;
    setIsPosting(false);
  }

  useEffect(
    () => () => {
      if (draft.current) dropStatusDraft(draft.current);
      draft.current = null;
    },
    [],
  );
  return { isPosting, share, drop };
}
