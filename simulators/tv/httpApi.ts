/*
 * Routes a TV's HTTP requests by path and answers unknown paths with 404. Settings, answer plans
 * and the gallery are read from the TV for each request, so changes apply to the next one.
 * Requests for device information are also recorded in the event log.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { AnswerPlan, TvBehaviour } from './behaviour'
import type { TvEventLog } from './eventLog'
import type { Gallery } from './gallery'

interface Tv {
  id: string
  name: string
  behaviour: TvBehaviour
  eventLog: TvEventLog
  gallery: Gallery
  answersRequests(): boolean
  takeAnswerPlan(requestName: string): AnswerPlan
}

/** Answers HTTP requests: for device information and, on some TVs, for the list of art. */
export function answerHttpRequest(tv: Tv, request: IncomingMessage, response: ServerResponse) {
  // The response is left open, so the client waits until it gives up or the connection ends.
  if (!tv.answersRequests()) return
  const { pathname, searchParams } = new URL(request.url ?? '/', 'http://tv')
  if (pathname === '/api/v2/') answerDeviceInformation(tv, response)
  else if (pathname === '/api/v2/art/list' && tv.behaviour.httpArtList !== 'missing')
    response.end(artList(tv, searchParams.get('content_id') ?? searchParams.get('contentId')))
  else response.writeHead(404).end()
}

function answerDeviceInformation(tv: Tv, response: ServerResponse) {
  const plan = tv.takeAnswerPlan('device information')
  tv.eventLog.record('device information', plan.silent ? 'not answered' : 'answered')
  if (plan.silent) return
  const { version, device } = tv.behaviour
  // The plan's fields come last and replace whole top-level fields: a planned `device` drops the
  // id and name too.
  const body = { version, device: { id: tv.id, name: tv.name, ...device }, ...plan.fields }
  setTimeout(() => {
    response.writeHead(Number(plan.error ?? 200), { 'content-type': 'application/json' })
    response.end(JSON.stringify(body))
  }, plan.delayMs ?? 0)
}

/**
 * Without an id, all listed pieces are returned. A piece in two categories gives two entries, even
 * when its id is asked for.
 */
function artList(tv: Tv, contentId: string | null) {
  const entries = tv.gallery
    .listEntries(Date.now())
    .filter((entry) => contentId === null || entry.content_id === contentId)
  switch (tv.behaviour.httpArtList) {
    case 'list':
      return JSON.stringify({ content_list: entries })
    case 'text':
      return JSON.stringify({ content_list: JSON.stringify(entries) })
    case 'data':
      return JSON.stringify({ data: entries })
    case 'without list':
      return JSON.stringify({ result: 'ok' })
    // Only "not json" gets here, because the caller answers "missing" with 404.
    default:
      return '<html></html>'
  }
}
