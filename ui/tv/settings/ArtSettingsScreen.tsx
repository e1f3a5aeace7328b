import { useNavigate, useParams } from 'react-router'
import { BackButton } from '../../parts/BackButton'
import { Screen } from '../../parts/Screen'
import { tvScreenPath, findTvByKey } from '../../window/savedTvs'
import { useStoreState } from '../../appStore'
import { useTvMemoizedByKeyAndIp } from '../useTvMemoizedByKeyAndIp'
import { useTvAvailability } from '../connection/useTvLiveStates'
import { ArtSettingsPanel } from './ArtSettingsPanel'

/** The art settings of the TV whose key is in the route. */
export function ArtSettingsScreen() {
  const { tvKey } = useParams()
  const saved = useStoreState((state) => findTvByKey(state.tvManagement.selectedTVs, tvKey))
  const tv = useTvMemoizedByKeyAndIp(saved ?? { ip: '', deviceKey: tvKey })
  const availability = useTvAvailability(tv)
  const navigate = useNavigate()
  return (
    <Screen
      narrow
      title="Art Settings"
      leading={<BackButton onClick={() => void navigate(tvScreenPath(tv))} />}
    >
      <ArtSettingsPanel {...{ tv, availability }} />
    </Screen>
  )
}
