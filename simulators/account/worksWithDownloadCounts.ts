import { Random } from '../art/random'
import { works, type Work } from '../art/works'
import type { JsonObject } from './accountState'

const DAY = 86_400_000
const spans = { week: 7, month: 30, year: 365 } as const

/** How often simulated people have downloaded each work on each day. Each list begins with today. */
const downloadsPerDay = new Map(works.map((work) => [work, simulateDownloads(work)]))

function simulateDownloads({ id }: Work): number[] {
  const random = new Random(`history of ${id}`)
  const days = random.chance(0.12) ? random.integer(3, 28) : random.integer(60, 1200)
  // A few works are very popular. Most works are downloaded often at first, and only rarely later.
  const start = 3 / (0.04 + random.next())
  const staying = random.between(0.02, 0.25)
  const fading = random.between(40, 400)
  return Array.from({ length: days }, (_, ago) =>
    Math.round(start * (staying + 2 ** -((days - ago) / fading)) * random.between(0.5, 1.5)),
  )
}

export interface ChartEntry {
  work: Work
  downloads: number
  isNew: boolean
}

/**
 * The works that were downloaded in the last "week", "month" or "year", from the most to the least popular. Any other
 * `range` means all time. Counts the simulated downloads and those that the application has reported.
 */
export function worksWithDownloadCounts(
  range: string,
  reportedDownloads: readonly JsonObject[],
): ChartEntry[] {
  const days = range in spans ? spans[range as keyof typeof spans] : Infinity
  const since = Date.now() - days * DAY
  return works
    .map((work): ChartEntry => {
      const history = downloadsPerDay.get(work)!
      const here = reportedDownloads.filter(
        ({ image_id, at }) => String(image_id) === work.id && Date.parse(String(at)) >= since,
      )
      const others = history.slice(0, days).reduce((sum, count) => sum + count, 0)
      return { work, downloads: others + here.length, isNew: history.length <= 30 }
    })
    .filter(({ downloads }) => downloads > 0)
    .sort((a, b) => b.downloads - a.downloads)
}
