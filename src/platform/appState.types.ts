export type AppVisibility = 'active' | 'inactive' | 'background';

export interface AppState {
  current(): AppVisibility;
  /** Returns the function that ends the subscription. */
  onChange(listener: (visibility: AppVisibility) => void): () => void;
}
