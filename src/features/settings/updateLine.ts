import { t } from '../../i18n';
import { updateService } from '../../platform/updateService';
import type { UpdateService } from '../../platform/updateService.types';
import { shortUpdateId } from '../../services/crashReporter';
import { formatDayAndTime } from '../../utils/date';
import { leftToRight } from '../../utils/leftToRight';

/** Which bundle of the application's script runs. */
export function updateLine({
  runningUpdateId,
  runningUpdateMadeAt,
}: Pick<
  UpdateService,
  'runningUpdateId' | 'runningUpdateMadeAt'
> = updateService): string {
  if (!runningUpdateId) return t('aboutScreen', 'builtIn');
  const id = leftToRight(shortUpdateId(runningUpdateId));
  const when = runningUpdateMadeAt && formatDayAndTime(runningUpdateMadeAt);
  return when
    ? t('aboutScreen', 'updateFrom', { id, when })
    : t('aboutScreen', 'update', { id });
}
