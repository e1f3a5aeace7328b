import { apiClient } from '../account/apiClient'

/** A picture that was saved or sent. The account server uses these records to find out which art is popular. */
interface DownloadRecord {
  image_id?: string | number | null
  client_source?: string | null
  [field: string]: unknown
}

class DownloadTracker {
  /** Returns whether the record was stored. A failure is only logged. */
  async reportSavedOrSent(record: DownloadRecord): Promise<boolean> {
    if (!record.image_id) return false
    try {
      const client_source = record.client_source || 'orvella-desktop'
      return Boolean((await apiClient.post('/store', { ...record, client_source })).body)
    } catch (error) {
      console.error('Error tracking download:', error)
      return false
    }
  }
}

export const downloadTracker = new DownloadTracker()
