import { useRef, useState } from 'react'
import type { DiscoveredTv } from '../../../shared/bridge/tv'
import { isSameTv } from '../../../shared/tvKeys'
import { tvNameOf, tvNameOrNull } from '../../../shared/tvName'
import { hostBridge } from '../../bridge'
import { useStoreActions, useStoreState } from '../../appStore'
import { ipAddressHint, isValidIpAddress } from './ipAddress'
import { macPermissionHint } from '../../window/macPermissionHint'
import { findArtModeProblem } from './findArtModeProblem'

interface AddTvOptions {
  /**
   * True during onboarding. Orvella then doesn't check TVs for Art Mode, and a typed address stays in its field after
   * its TV was saved.
   */
  isOnboarding?: boolean
}

/**
 * The steps of adding a TV: the user chooses a found TV or types an address, Orvella checks the TV for Art Mode, and
 * the user names it.
 */
export function useAddTv({ isOnboarding = false }: AddTvOptions = {}) {
  const savedTvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const saveTv = useStoreActions((actions) => actions.tvManagement.saveSelectedTV)
  const [typedAddress, setTypedAddress] = useState('')
  const [name, setName] = useState('')
  const [error, setError] = useState('')
  /** The TV that is waiting for a name. */
  const [candidate, setCandidate] = useState<DiscoveredTv | null>(null)
  /** The TV that is being checked for Art Mode. */
  const [checking, setChecking] = useState<DiscoveredTv | null>(null)
  const [isConnecting, setConnecting] = useState(false)
  /**
   * Counts the found TVs that the user has chosen. If it increases while a typed address is being looked up, the result
   * is ignored.
   */
  const choices = useRef(0)

  const address = typedAddress.trim()
  const savedRecordOf = (tv: DiscoveredTv) => savedTvs.find((saved) => isSameTv(saved, tv))
  /**
   * The saved record of a found TV. Null if the TV isn't saved or has another address now, so that the user can add the
   * TV and thereby save the new address.
   */
  const savedWithSameAddress = (tv: DiscoveredTv) => {
    const saved = savedRecordOf(tv)
    return saved?.ip === tv.ip ? saved : null
  }

  /** During onboarding, no TV is checked. Every Frame has Art Mode, so Frames aren't checked either. */
  const hasArtModeOrShowError = async (tv: DiscoveredTv) => {
    if (isOnboarding || tv.deviceInfo?.isFrame !== false) return true
    setChecking(tv)
    setError('')
    const problem = await findArtModeProblem(tv)
    setChecking(null)
    setError(problem ?? '')
    return problem === null
  }

  const askForName = (tv: DiscoveredTv) => {
    setError('')
    setCandidate(tv)
    setName(tvNameOrNull({ ...tv, customName: savedRecordOf(tv)?.customName }) ?? '')
  }

  const choose = async (tv: DiscoveredTv) => {
    const saved = savedWithSameAddress(tv)
    if (saved) setError(`This TV is already added as "${tvNameOf(saved)}"`)
    else if (!checking) {
      choices.current++
      if (await hasArtModeOrShowError(tv)) askForName(tv)
    }
  }

  const canConnect = isValidIpAddress(address) && !isConnecting && !checking
  const connect = async () => {
    if (!canConnect) return
    setConnecting(true)
    setError('')
    const choicesBefore = choices.current
    try {
      const tv = await hostBridge.tvDiscovery.discoverByIP(address)
      if (choices.current !== choicesBefore) return
      const saved = tv && savedWithSameAddress(tv)
      if (saved) setError(`A TV with IP ${address} already exists: ${tvNameOf(saved)}`)
      else if (!tv) {
        const text = `Could not find a ${isOnboarding ? 'Frame' : 'Samsung'} TV at this IP address. Make sure the TV is on and connected to the same network.`
        setError([text, macPermissionHint('Local Network')].filter(Boolean).join(' '))
      } else if (await hasArtModeOrShowError(tv)) askForName(tv)
    } catch {
      if (choices.current === choicesBefore)
        setError('Failed to connect. Please check the IP address and try again.')
    } finally {
      setConnecting(false)
    }
  }

  const backToSearch = () => {
    setCandidate(null)
    setError('')
  }

  const canSave = Boolean(candidate && name.trim())
  const save = () => {
    if (!candidate || !canSave) return
    void saveTv({ ...savedRecordOf(candidate), ...candidate, customName: name.trim() })
    backToSearch()
    setName('')
    if (!isOnboarding) setTypedAddress('')
  }

  return {
    /** Finds a TV by the address that the user types. */
    byAddress: {
      typedAddress,
      typeAddress: (text: string) => {
        setTypedAddress(text.replaceAll(',', '.'))
        setError('')
      },
      hint: ipAddressHint(address),
      canConnect,
      isConnecting,
      connect,
    },
    isSaved: (tv: DiscoveredTv) => savedWithSameAddress(tv) !== null,
    choose,
    checking,
    /** Lets the user name the TV that is being added. Null while no TV is waiting for a name. */
    naming: candidate && { tv: candidate, name, setName, canSave, save, back: backToSearch },
    error,
    clearError: () => setError(''),
  }
}

export type AddingTv = ReturnType<typeof useAddTv>
