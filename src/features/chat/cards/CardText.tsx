import { StyleSheet, Text, type TextProps } from 'react-native';

import { useChatTextScale } from '../../../theme/appearanceStore';

/** What people wrote on a card: as large as their texts are here. */
export function CardText({ style, ...text }: TextProps) {
  const scale = useChatTextScale();
  if (scale === 1) return <Text {...text} style={style} />;
  const { fontSize = 15, lineHeight = 20 } = StyleSheet.flatten(style) ?? {};
  const size = { fontSize: fontSize * scale, lineHeight: lineHeight * scale };
  return <Text {...text} style={[style, size]} />;
}
