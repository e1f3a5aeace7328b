import type {
  ArtworkSnapshot,
  ArtworkSpread,
  AutomationTarget,
  RunType,
  ScheduleAction,
  ScheduleConfig,
} from '../../../shared/bridge/automations'

/** One step as the form holds it: all that any kind of step may need, numbers as text. */
export interface StepFields {
  actionType: ScheduleAction['type']
  brightness: string
  colorTemperature: string
  slideshowMode: string
  slideshowDuration: string
  randomSource: string
  repeatBehavior: string
  /** Of a sync. */
  collectionId: string
  /** Of a chosen artwork. */
  selectedCollectionId: string
  /** Of a random artwork. */
  selectedCollectionIds: string[]
  selectedArtworkId: string
  /** Stays usable when the collection no longer lists the picture. */
  selectedArtworkSnapshot: ArtworkSnapshot | null
  clearExisting: boolean
  sceneId: string
  sceneName: string
  spread: ArtworkSpread | ''
}

/** An automation while it is edited. The first step's fields stand at the top. */
export interface AutomationFormState extends StepFields {
  name: string
  enabled: boolean
  scheduled: boolean
  runType: RunType
  scheduleKind: ScheduleConfig['scheduleKind']
  intervalMinutes: string
  time: string
  oneTimeDate: string
  oneTimeTime: string
  weekday: string
  weekdays: string[]
  primaryTvName: string | null
  targetType: 'primary-tv' | 'specific-tv'
  targetDeviceKey: string
  targetTvName: string | null
  multiTarget: AutomationTarget | null
  extraSteps: StepFields[]
}

export const maxAutomationSteps = 5

export const createDefaultStep = (): StepFields => ({
  actionType: 'set-slideshow-status',
  brightness: '5',
  colorTemperature: '0',
  slideshowMode: 'shuffled',
  slideshowDuration: '60',
  randomSource: 'collections',
  repeatBehavior: 'allow-repeat',
  collectionId: '',
  selectedCollectionId: '',
  selectedCollectionIds: [],
  selectedArtworkId: '',
  selectedArtworkSnapshot: null,
  clearExisting: false,
  sceneId: '',
  sceneName: '',
  spread: '',
})

export const stepFields = Object.keys(createDefaultStep()) as (keyof StepFields)[]

export const pickStepFields = (state: StepFields): StepFields =>
  Object.fromEntries(
    stepFields.filter((field) => field in state).map((field) => [field, state[field]]),
  ) as unknown as StepFields

export const createAutomationFormState = (): AutomationFormState => ({
  name: '',
  enabled: true,
  scheduled: false,
  runType: 'manual',
  scheduleKind: 'daily',
  intervalMinutes: '60',
  time: '09:00',
  oneTimeDate: formatLocalDate(new Date()),
  oneTimeTime: '09:00',
  weekday: '1',
  weekdays: ['1'],
  primaryTvName: null,
  targetType: 'primary-tv',
  targetDeviceKey: '',
  targetTvName: null,
  multiTarget: null,
  extraSteps: [],
  ...createDefaultStep(),
})

export const allSteps = (form: AutomationFormState): StepFields[] => [form, ...form.extraSteps]

const twoDigits = (value: number) => String(value).padStart(2, '0')

export const formatLocalDate = (date: Date): string =>
  [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-')

export const formatLocalTime = (date: Date): string =>
  `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`

/** The chosen moment in UTC; null when it is none. */
export function oneTimeIsoFromForm({
  oneTimeDate,
  oneTimeTime,
}: Pick<AutomationFormState, 'oneTimeDate' | 'oneTimeTime'>): string | null {
  if (!oneTimeDate || !oneTimeTime) return null
  const moment = new Date(`${oneTimeDate}T${oneTimeTime}:00`)
  return Number.isNaN(moment.getTime()) ? null : moment.toISOString()
}

/** Whether a step can't be saved yet. */
export function isStepIncomplete(step: StepFields): boolean {
  switch (step.actionType) {
    case 'show-scene':
      return !step.sceneId
    case 'sync-collection':
      return !step.collectionId
    case 'display-specific-artwork':
      return !step.selectedCollectionId || !step.selectedArtworkId
    case 'display-random-artwork':
      return step.randomSource !== 'tv-tracking' && step.selectedCollectionIds.length === 0
    default:
      return false
  }
}

/** How an artwork step may cover several TVs, the usual way first. Empty for other steps. */
export function spreadsOffered(step: StepFields, target: AutomationTarget | null): ArtworkSpread[] {
  const spreads: ArtworkSpread[] =
    step.actionType === 'display-specific-artwork'
      ? ['split', 'same']
      : step.actionType === 'display-random-artwork' && step.randomSource !== 'tv-tracking'
        ? ['different', 'same', 'split']
        : []
  if (!target) return []
  return spreads.filter((spread) => spread !== 'split' || target.kind === 'wall')
}
