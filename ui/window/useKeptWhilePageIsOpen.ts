import { useStore } from '../appStore'

const keptByStore = new WeakMap<object, Map<string, unknown>>()

/**
 * Returns an object that outlives the screen that uses it. So a user who leaves the screen during a send still finds
 * its progress there. `create` makes the object when the first screen asks for this name. It is lost when the page
 * ends.
 */
export function useKeptWhilePageIsOpen<T extends object>(name: string, create: () => T): T {
  const store = useStore()
  const all = keptByStore.get(store) ?? new Map<string, unknown>()
  keptByStore.set(store, all)
  const kept = (all.get(name) as T | undefined) ?? create()
  all.set(name, kept)
  return kept
}
