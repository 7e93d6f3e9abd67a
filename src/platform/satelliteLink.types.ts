export interface SatelliteLink {
  /**
   * Reports at once and at each change whether data goes over a satellite. Where
   * the phone can't tell, it never reports.
   */
  onChange(listener: (onSatellite: boolean) => void): () => void;
}
