import type { Scene } from '../../../shared/bridge/scenesAndWalls'
import type { TvKey } from '../../../shared/tvKeys'
import { useStateKeptInHistory } from '../../window/history/useStateKeptInHistory'
import type { SceneSlot, SceneSlots } from './sceneForm'

const initialFormOf = (edited: Scene | undefined) => ({
  name: edited?.name ?? '',
  look: { emoji: edited?.emoji ?? null, color: edited?.color ?? null },
  slots: new Map(edited?.items.map((item) => [item.tvKey, { kind: 'saved', item }])) as SceneSlots,
})
type Form = ReturnType<typeof initialFormOf>

const storedForm = {
  pack: (form: Form) => ({ ...form, slots: [...form.slots] }),
  unpack: (stored: unknown): Form => {
    const form = stored as ReturnType<typeof storedForm.pack>
    return { ...form, slots: new Map(form.slots) }
  },
}

/**
 * The form of the scene editor: the scene's name, its emoji and colour, and the art for each TV. It begins with the
 * edited scene, and ignores later updates of this scene, which would overwrite what the user has changed. The form
 * stays in the window's history until `finish` is called.
 */
export function useSceneForm(edited: Scene | undefined) {
  const [form, setForm, finish] = useStateKeptInHistory('scene', () => initialFormOf(edited), storedForm)
  const setSlots = (chosen: readonly (readonly [TvKey, SceneSlot])[]) =>
    setForm((now) => ({ ...now, slots: new Map([...now.slots, ...chosen]) }))
  const removeSlot = (tvKey: TvKey) =>
    setForm((now) => ({ ...now, slots: new Map([...now.slots].filter(([other]) => other !== tvKey)) }))
  return { form, setForm, setSlots, removeSlot, finish }
}
