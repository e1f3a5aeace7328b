/*
 * Sends a page a numbered question for storage entries and resolves once `receiveAnswer` gets the
 * same number, or rejects after the time limit, which is five seconds unless the constructor gets
 * another.
 */
import type { DesktopPage } from '../../platform/desktop'
import { pushEvent } from './pageChannel'
import { PageQuestions } from './pageQuestions'

/** Reads entries of a page's local storage. */
export class PageStorage {
  private readonly questions = new PageQuestions<(string | null)[]>()

  constructor(private readonly timeoutMs = 5000) {}

  read(page: DesktopPage, keys: string[]): Promise<(string | null)[]> {
    return this.questions.ask((id) => pushEvent(page, 'page.onStorageWanted', id, keys), this.timeoutMs)
  }

  receiveAnswer(id: number, values: (string | null)[]): void {
    this.questions.receiveAnswer(id, values)
  }
}
