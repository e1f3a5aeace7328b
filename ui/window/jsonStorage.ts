/**
 * Stores values as JSON in the page's local storage. Its functions never throw. Use it only for how the window looks
 * and what it suggests, because these values are lost if another browser opens the page. The host stores all other
 * settings.
 */
export const jsonStorage = {
  get<T>(key: string, otherwise: T): T {
    try {
      const text = localStorage.getItem(key)
      return text ? (JSON.parse(text) as T) : otherwise
    } catch {
      return otherwise
    }
  },

  set(key: string, value: unknown): void {
    jsonStorage.setText(key, JSON.stringify(value))
  },

  /** Reads a value that `setText` has stored. */
  getText(key: string): string | null {
    try {
      return localStorage.getItem(key)
    } catch {
      return null
    }
  },

  /** Stores a text as it is, without quotation marks. */
  setText(key: string, text: string): void {
    try {
      localStorage.setItem(key, text)
    } catch (error) {
      console.error('Storage error:', error)
    }
  },

  delete(key: string): void {
    try {
      localStorage.removeItem(key)
    } catch (error) {
      console.error('Storage error:', error)
    }
  },
}
