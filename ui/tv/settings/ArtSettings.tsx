import { useNavigate, useParams } from 'react-router'
import { BackButton } from '../../parts/BackButton'
import { Screen } from '../../parts/Screen'
import { useStoreState } from '../../window/store/appStore'
import { useStableTv } from '../useStableTv'
import { useTvAvailability } from '../useTvLiveStates'
import { ArtSettingsPanel } from './ArtSettingsPanel'

/** The screen with the art settings of one TV. */
export function ArtSettings() {
  const tvIp = useParams().tvIp ?? ''
  const saved = useStoreState((state) => state.tvManagement.selectedTVs.find((one) => one.ip === tvIp))
  const tv = useStableTv(saved ?? { ip: tvIp })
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
