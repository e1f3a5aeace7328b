/** Stores values as JSON in the page's local storage. Its functions never throw. */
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
    try {
      localStorage.setItem(key, JSON.stringify(value))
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
