import { useMemo } from 'react'
import { Check, LayoutDashboard } from 'lucide-react'
import type { ShowSceneStep } from '../../../shared/bridge/automations'
import { joinClassNames } from '../../parts/joinClassNames'
import { nameTooltipAttributes } from '../../parts/TooltipLayer'
import { SmallSceneDrawing } from '../../scenes/drawing/SmallSceneDrawing'
import { sceneLook } from '../../scenes/sceneLook'
import { tvsByKey } from '../../window/savedTvs'
import type { StepFormProps, StepType } from '../stepTypes'
import styles from './steps.module.css'

interface Settings {
  sceneId: string
  sceneName: string
}

export const scene: StepType<ShowSceneStep['params'], Settings> = {
  icon: LayoutDashboard,
  card: { title: 'Show Scene', tooltip: 'Put a saved scene on its TVs.', needsSeveralTvs: true },
  pill: { color: '#c4b5fd', label: 'Scene' },
  read: ({ sceneId, sceneName }) => ({
    sceneId: String(sceneId || ''),
    sceneName: String(sceneName || ''),
  }),
  Form: SceneForm,
  build: ({ sceneId, sceneName }) => ({ sceneId, sceneName: sceneName || null }),
  describe: ({ sceneName }) => `Show ${sceneName || 'a scene'}`,
  review: ({ sceneName }) => `show ${sceneName || 'a scene'}`,
  missing: ({ sceneId }) => (sceneId ? null : 'Scene automations must include a scene'),
  unavailable: ({ sceneId }, { scenes }) =>
    sceneId && scenes && !scenes.some(({ id }) => id === sceneId)
      ? 'That scene was deleted. Choose another one.'
      : null,
}

function SceneForm({ settings, scenes, tvs, change }: StepFormProps<Settings>) {
  const byKey = useMemo(() => tvsByKey(tvs), [tvs])
  return (
    <section>
      <h3 className={styles.label}>Scene</h3>
      {scenes?.length === 0 ? (
        <p className={styles.hint}>No scenes yet. Save one from the Scenes page first.</p>
      ) : (
        <ul className={styles.scenes}>
          {scenes?.map((scene) => {
            const { id, name } = scene
            const isChosen = id === settings.sceneId
            return (
              <li key={id}>
                <button
                  type="button"
                  aria-pressed={isChosen}
                  className={joinClassNames(styles.scene, isChosen && styles.chosenScene)}
                  onClick={() => change({ sceneId: id, sceneName: name })}
                >
                  <SmallSceneDrawing scene={scene} tvsByKey={byKey} />
                  <span className={styles.sceneFoot}>
                    <span className={styles.sceneName} {...nameTooltipAttributes(name)}>
                      <span aria-hidden>{sceneLook(scene).emoji}</span> {name}
                    </span>
                    {isChosen && <Check aria-hidden />}
                  </span>
                </button>
              </li>
            )
          })}
        </ul>
      )}
      <p className={styles.hint}>A scene goes to its own TVs, whatever this automation runs on.</p>
    </section>
  )
}
