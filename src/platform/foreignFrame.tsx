import * as Application from 'expo-application';
import { useEffect, useRef, useState } from 'react';
import { StyleSheet } from 'react-native';
import { WebView } from 'react-native-webview';

import { onBackButton } from './backButton';
import {
  type ForeignFrame as Frame,
  type ForeignFrameProps,
  FRAME_MAY,
  FRAME_REFERRER,
} from './foreignFrame.types';
import { links } from './links';

/**
 * Players want to know whose page they stand in. An application has none, and is
 * told apart by its package.
 */
const ORIGIN = `https://${Application.applicationId}`;

/** Safe within a script: no text in it ends that. */
const quoted = (text: string): string =>
  JSON.stringify(text).replace(/</g, '\\u003c');

/** A page of our own around the frame passes on what both say. */
const pageAround = (address: string): string => `<!doctype html>
<meta name="viewport" content="width=device-width, initial-scale=1">
<style>html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0; background: #000 }</style>
<body><script>
const address = ${quoted(address)};
const { origin } = new URL(address);
const frame = document.createElement('iframe');
const tell = (what, data) => ReactNativeWebView.postMessage(JSON.stringify({ what, data }));
frame.allow = ${quoted(FRAME_MAY)};
frame.allowFullscreen = true;
frame.referrerPolicy = ${quoted(FRAME_REFERRER)};
frame.onload = () => tell('load');
frame.src = address;
addEventListener('message', ({ source, origin: from, data }) => {
  if (source === frame.contentWindow && from === origin && typeof data === 'string') tell('message', data);
});
addEventListener('fullscreenchange', () => tell('full', document.fullscreenElement !== null));
window.postToFrame = (message) => frame.contentWindow.postMessage(message, origin);
document.body.append(frame);
</script>`;

function read(text: string): { what?: unknown; data?: unknown } {
  try {
    return (JSON.parse(text) as object | null) ?? {};
  } catch {
    return {};
  }
}

function openOutside(url: string): void {
  if (/^https?:/.test(url)) links.openAsync(url).catch(() => undefined);
}

export const ForeignFrame: Frame = (props: ForeignFrameProps) => {
  const view = useRef<WebView>(null);
  const post = (message: string) =>
    view.current?.injectJavaScript(`postToFrame(${quoted(message)}); true`);
  // Another one, though it says the same, would load anew.
  const [source] = useState(() => ({
    html: pageAround(props.address(ORIGIN)),
    baseUrl: ORIGIN,
  }));
  const [isFull, setIsFull] = useState(false);
  useEffect(() => {
    if (!isFull) return;
    const leave = 'document.exitFullscreen(); true';
    return onBackButton(() => view.current?.injectJavaScript(leave));
  }, [isFull]);
  const [losses, setLosses] = useState(0);
  return (
    <WebView
      key={losses}
      ref={view}
      source={source}
      accessibilityLabel={props.label}
      allowsFullscreenVideo
      mediaPlaybackRequiresUserAction={false}
      onMessage={({ nativeEvent }) => {
        const { what, data } = read(nativeEvent.data);
        if (what === 'load') props.onLoad(post);
        if (what === 'full') setIsFull(data === true);
        if (what === 'message' && typeof data === 'string')
          props.onMessage(data);
      }}
      // Android ends it for want of memory, and what is left stays black.
      onRenderProcessGone={() => {
        setIsFull(false);
        setLosses(losses + 1);
      }}
      // Asked for what would take the place of the page, not for the page itself.
      originWhitelist={['*']}
      onShouldStartLoadWithRequest={({ url }) => {
        openOutside(url);
        return false;
      }}
      onOpenWindow={({ nativeEvent }) => openOutside(nativeEvent.targetUrl)}
      style={styles.view}
    />
  );
};

const styles = StyleSheet.create({
  view: { ...StyleSheet.absoluteFill, backgroundColor: '#000000' },
});
