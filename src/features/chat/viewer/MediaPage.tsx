import type { ListedMedia } from '../../../database/dao/attachmentsDao';
import type { Attachment } from '../../../database/records';
import { PageFrame } from './PageFrame';
import { PhotoPage } from './PhotoPage';
import { usePageFile } from './usePageFile';
import type { Paging } from './usePaging';
import type { Zoom } from './useZoom';
import type { Size } from './zoom';

type Props = {
  place: number;
  item: ListedMedia;
  /** What the chat knows of it already. */
  known: Attachment | null;
  isCurrent: boolean;
  page: Size;
  paging: Paging;
  zoom: Zoom;
};

/** A photo or video of the chat. */
export function MediaPage({ item, known, isCurrent, page, ...frame }: Props) {
  const file = usePageFile(item.id, { known, isCurrent });
  return (
    <PageFrame {...frame} isCurrent={isCurrent}>
      <PhotoPage
        file={file}
        page={page}
        onSize={isCurrent ? frame.zoom.showSize : undefined}
      />
    </PageFrame>
  );
}
