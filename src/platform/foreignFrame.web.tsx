import { useEffect, useRef } from 'react';

import {
  type ForeignFrame as Frame,
  type ForeignFrameProps,
  FRAME_MAY,
  FRAME_REFERRER,
} from './foreignFrame.types';

export const ForeignFrame: Frame = (props: ForeignFrameProps) => {
  // Kept also while another screen covers it, when React takes back its own references.
  const frame = useRef<Window | null>(null);
  const address = props.address(window.location.origin);
  const { origin } = new URL(address);
  const { onMessage } = props;

  useEffect(() => {
    const hear = ({ source, origin: from, data }: MessageEvent) => {
      const isIts = source !== null && source === frame.current;
      if (isIts && from === origin && typeof data === 'string') onMessage(data);
    };
    window.addEventListener('message', hear);
    return () => window.removeEventListener('message', hear);
  }, [origin, onMessage]);

  return (
    <iframe
      src={address}
      title={props.label}
      allow={FRAME_MAY}
      allowFullScreen
      referrerPolicy={FRAME_REFERRER}
      onLoad={({ currentTarget }) => {
        frame.current = currentTarget.contentWindow;
        props.onLoad((message) => frame.current?.postMessage(message, origin));
      }}
      style={{
        position: 'absolute',
        inset: 0,
        width: '100%',
        height: '100%',
        border: 0,
      }}
    />
  );
};
