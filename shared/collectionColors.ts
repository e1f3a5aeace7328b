/**
 * The colours that users can choose for a collection. AI apps choose them by these names. The first colour is used if
 * nobody chooses one.
 */
export const COLLECTION_COLORS = {
  red: '#FF6B6B',
  orange: '#FF8C42',
  yellow: '#FFD93D',
  green: '#4CAF50',
  teal: '#4ECDC4',
  blue: '#5E9FFF',
  purple: '#7B68EE',
  pink: '#E91E63',
  deep_orange: '#FF5722',
  cyan: '#00BCD4',
  magenta: '#9C27B0',
  hot_pink: '#FF6AC7',
} as const
