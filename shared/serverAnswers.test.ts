import { expect, test } from 'vitest'
import { parseJsonWithoutLocalFiles } from './serverAnswers'

const page = 'http://127.0.0.1:49152/?window=1'

test.each([
  'local-file://%2Fhome%2Fanna%2Fa.jpg',
  'local-file://C:\\a.jpg',
  ' \nlocal-\tfile://%2F%2Fserver%2Fshare',
  '/local-file/%2F%2Fserver%2Fshare',
  'local-file/a',
  '\\local-file\\a',
  '/art/.%2e/local-file/a',
  '//127.0.0.1:49152/local-file/a',
  'http://127.1:49152/lo\ncal-file/a',
])("removes %j from a server's answer, because it would open a local file", (address) => {
  const answer = JSON.stringify({ collections: [{ urls: { thumb: address } }, address] })
  expect(parseJsonWithoutLocalFiles(answer, page)).toEqual({ collections: [{ urls: { thumb: null } }, null] })
})

test("all other texts of a server's answer stay as they are", () => {
  const row = {
    url: 'https://art.example/local-file/1.jpg',
    title: 'Poppies, a local-file: of mine?',
    name: '花 /local',
    image: '/uploads/1.jpg',
    count: 1,
    at: null,
  }
  expect(parseJsonWithoutLocalFiles(JSON.stringify(row), page)).toEqual(row)
  expect(
    parseJsonWithoutLocalFiles('{"recipe":{"tray":[{"localPath":"//server/share/a.jpg"}]}}', page),
  ).toEqual({
    recipe: { tray: [{ localPath: null }] },
  })
})
