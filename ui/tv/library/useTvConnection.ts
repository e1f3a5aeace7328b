import { useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { TvConnectionState, TvConnectOptions } from '../../../shared/bridge/tv'
import { hostBridge } from '../../bridge'
import { tvKeyOf, type WindowTv } from '../../window/savedTvs'
import { useConnectionInUse } from '../connectionInUse'
import { useMainConnection } from '../mainConnection'
import { notHeardYet, useTvLiveStates } from '../useTvLiveStates'

const mostFailures = 3
const pauseMs = 5000

/**
 * Whether an open TV screen can use its TV, which takes the main connection. While the pool can reach the TV, the
 * screen brings the main connection there by itself, unless somebody works with it.
 */
export function useTvConnection(tvIp: string, tv: WindowTv | undefined) {
  const main = useMainConnection()
  const pool = useTvLiveStates({ withArt: false })
  const isNeededElsewhere = useConnectionInUse() || main.inUse
  const [isConnecting, setConnecting] = useState(false)
  const [failures, setFailures] = useState(0)
  const lastAttempt = useRef(0)
  /** The channel is open, and the TV may still refuse. */
  const isOpened = useRef(false)

  const poolState = pool[tvKeyOf(tv) ?? '']?.state
  const isOnThisTv = main.ip === tvIp && main.state !== 'disconnected' && main.state !== 'error'
  const mainState = isOnThisTv ? main.state : 'disconnected'
  const isAuthorized = mainState === 'authorized'
  const hasGivenUp = failures >= mostFailures

  let state: TvConnectionState = poolState ?? mainState
  if (poolState === 'authorized' && !isAuthorized) state = hasGivenUp ? mainState : 'connecting'

  const connect = async (options?: TvConnectOptions) => {
    if (!tv) {
      toast.error('This TV is not available to connect right now.')
      return
    }
    setConnecting(true)
    isOpened.current = false
    try {
      await hostBridge.tvConnection.connect(tv, null, options)
      isOpened.current = true
    } catch (error) {
      console.error('[TvArtLibrary] Failed to connect:', error)
      setFailures((count) => count + 1)
    }
    setConnecting(false)
  }

  /** For a person who doesn't want to wait for the pool's next attempt. */
  const connectNow = async () => {
    await hostBridge.walls.retryOffline().catch(() => {})
    await connect()
  }

  useEffect(() => {
    if (isOnThisTv) setConnecting(false)
  }, [isOnThisTv])

  useEffect(() => {
    isOpened.current = false
    setFailures(0)
  }, [poolState, isAuthorized])

  const hasFailed = main.ip === tvIp && main.state === 'error' && !isConnecting
  useEffect(() => {
    if (!hasFailed || !isOpened.current) return
    isOpened.current = false
    setFailures((count) => count + 1)
  }, [hasFailed])

  const latestConnect = useRef(connect)
  useEffect(() => {
    latestConnect.current = connect
  })
  const mayConnect =
    poolState === 'authorized' &&
    main.isKnown &&
    !isOnThisTv &&
    !isConnecting &&
    !isNeededElsewhere &&
    !hasGivenUp
  useEffect(() => {
    if (!mayConnect) return
    const begin = () => {
      lastAttempt.current = Date.now()
      // Somebody may have begun to work with it since this page last heard.
      void latestConnect.current({ byItself: true })
    }
    const timer = window.setTimeout(begin, Math.max(0, lastAttempt.current + pauseMs - Date.now()))
    return () => window.clearTimeout(timer)
  }, [mayConnect, failures])

  return {
    state,
    /** Before that nobody can say whether the TV can be used. */
    isKnown: main.isKnown && pool !== notHeardYet,
    isUsable: state === 'authorized',
    isConnecting: isConnecting || state === 'connecting' || state === 'pre-check',
    isAwaitingApproval: state === 'awaiting_authorization',
    /** The TV is there, and its library opens as soon as the others are done. */
    isWaitingForOthers: poolState === 'authorized' && !isOnThisTv && isNeededElsewhere,
    connectNow,
  }
}
