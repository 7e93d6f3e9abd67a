/** `incoming`: somebody calls here. `outgoing`: what a caller hears meanwhile. */
export type Ring = 'incoming' | 'outgoing';

export async function startRinging(ring: Ring): Promise<void> {
  void ring;
}

export function stopRinging(): void {}
