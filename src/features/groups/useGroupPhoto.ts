import { useState } from 'react';

import type { PhotoSource } from '../../components/PhotoSourceSheet';
import { t } from '../../i18n';
import { showFailure } from '../../store/dialogs';
import { showToast } from '../../store/toasts';
import { chooseAndUploadGroupPhoto } from '../people/avatarService';
import { updateGroup } from './groupService';

/** Changes the group's picture, once at a time. */
export function useGroupPhoto(groupId: string) {
  const [isBusy, setIsBusy] = useState(false);

  async function change(source: PhotoSource) {
    setIsBusy(true);
    try {
      if (source === 'remove') {
        await updateGroup(groupId, { avatarUrl: '' });
        showToast(t('groupInfo', 'photoRemoved'), 'success');
        return;
      }
      const avatarUrl = await chooseAndUploadGroupPhoto(groupId, source);
      if (avatarUrl === null) return;
      await updateGroup(groupId, { avatarUrl });
      showToast(t('groupInfo', 'photoChanged'), 'success');
    } catch (error) {
      console.warn('[groups] Photo not changed:', error);
      showFailure(t('groupInfo', 'couldNotChangePhoto'), error);
    } finally {
      setIsBusy(false);
    }
  }

  return { isBusy, change };
}
