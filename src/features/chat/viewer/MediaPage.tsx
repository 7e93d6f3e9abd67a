import { useEffect } from 'react';

import type { ListedMedia } from '../../../database/dao/attachmentsDao';
import type { Attachment } from '../../../database/records';
import { PageFrame } from './PageFrame';
import { PhotoPage } from './PhotoPage';
import { type PageFile, usePageFile } from './usePageFile';
import type { Paging } from './usePaging';
import type { Zoom } from './useZoom';
import { VideoPage } from './VideoPage';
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
  /** Of the page in view. */
  onFile: (file: PageFile) => void;
  onControlsChange: (areShown: boolean) => void;
};

/** A photo or video of the chat. */
export function MediaPage({
  item,
  known,
  isCurrent,
  page,
  onFile,
  onControlsChange,
  ...frame
}: Props) {
  const file = usePageFile(item.id, { known, isCurrent });
  const { attachment, address, isGone, isAskedFor, isFutile } = file;
  useEffect(() => {
    if (isCurrent)
      onFile({ attachment, address, isGone, isAskedFor, isFutile });
  }, [isCurrent, onFile, attachment, address, isGone, isAskedFor, isFutile]);

  return (
    <PageFrame {...frame} isCurrent={isCurrent}>
      {item.mimeType.startsWith('video/') ? (
        <VideoPage
          file={file}
          page={page}
          isCurrent={isCurrent}
          onSeekingChange={frame.paging.lock}
          onControlsChange={onControlsChange}
        />
      ) : (
        <PhotoPage
          file={file}
          page={page}
          onSize={isCurrent ? frame.zoom.showSize : undefined}
        />
      )}
    </PageFrame>
  );
}
