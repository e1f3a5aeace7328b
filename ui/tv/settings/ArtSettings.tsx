import { useNavigate, useParams } from 'react-router'
import { BackButton } from '../../parts/BackButton'
import { Screen } from '../../parts/Screen'
import { useStoreState } from '../../window/store/appStore'
import { useSteadyTv } from '../useSteadyTv'
import { useTvAvailability } from '../useTvLiveStates'
import { ArtSettingsPanel } from './ArtSettingsPanel'

/** The art settings of one TV as a screen of their own. */
export function ArtSettings() {
  const tvIp = useParams().tvIp ?? ''
  const saved = useStoreState((state) => state.tvManagement.selectedTVs.find((one) => one.ip === tvIp))
  const tv = useSteadyTv(saved ?? { ip: tvIp })
  const availability = useTvAvailability(tv)
  const navigate = useNavigate()
  return (
    <Screen
      narrow
      title="Art Settings"
      leading={<BackButton onClick={() => void navigate(`/tv/${encodeURIComponent(tvIp)}`)} />}
    >
      <ArtSettingsPanel {...{ tv, availability }} />
    </Screen>
  )
}
