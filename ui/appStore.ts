import { createStore, createTypedHooks } from 'easy-peasy'
import { createStoreModel, type StoreModel } from './storeModel'

export const createAppStore = () => createStore(createStoreModel(), { name: 'Orvella' })

/** The store of this window. Code outside of components uses its `getState` and `getActions`. */
export const appStore = createAppStore()

export const { useStoreState, useStoreActions, useStore } = createTypedHooks<StoreModel>()
