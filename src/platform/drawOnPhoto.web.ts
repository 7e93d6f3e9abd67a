import type { PhotoPlan, PlannedLine } from './photoPlan';

/** What texts without a font of their own have on the page. */
const SYSTEM_FONT =
  '-apple-system, BlinkMacSystemFont, "Segoe UI", Roboto, Helvetica, Arial, sans-serif';

/**
 * Of a line that runs both ways, such as Arabic words with a number, it draws only a part
 * when the letters have a shadow. A picture of them may have one.
 */
const isFirefox = navigator.userAgent.includes('Firefox/');

function write(
  context: OffscreenCanvasRenderingContext2D,
  lines: PlannedLine[],
): void {
  context.textAlign = 'center';
  for (const { text, isRtl, x, top, height, fontSize, color } of lines) {
    context.font = `800 ${fontSize}px ${SYSTEM_FONT}`;
    context.direction = isRtl ? 'rtl' : 'ltr';
    context.fillStyle = color;
    const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } =
      context.measureText(text);
    context.fillText(text, x, top + (height - above - below) / 2 + above);
  }
}

export function drawOnPhoto(
  context: OffscreenCanvasRenderingContext2D,
  { strokes, lines, shadow }: PhotoPlan,
): void {
  context.lineCap = 'round';
  context.lineJoin = 'round';
  for (const { points, color, width } of strokes) {
    context.strokeStyle = color;
    context.lineWidth = width;
    context.beginPath();
    // A finger that hardly moved left a dot; a line without any length is none.
    context.moveTo(points[0]! - 0.01, points[1]!);
    for (let at = 0; at < points.length; at += 2)
      context.lineTo(points[at]!, points[at + 1]!);
    context.stroke();
  }

  context.shadowColor = 'rgba(0,0,0,0.5)';
  context.shadowOffsetY = shadow.offset;
  context.shadowBlur = shadow.blur;
  if (!isFirefox || lines.length === 0) return write(context, lines);
  const { canvas } = context;
  const letters = new OffscreenCanvas(canvas.width, canvas.height);
  const pen = letters.getContext('2d');
  if (!pen) throw new Error('The browser gives no drawing surface');
  write(pen, lines);
  context.drawImage(letters, 0, 0);
}
