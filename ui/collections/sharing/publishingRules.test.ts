import { expect, test } from 'vitest'
import { missingPublishRequirements, whyNameCannotBePublished } from './publishingRules'

const tooLong = 'Keep the name to 60 characters or fewer.'
const tooFewLetters = 'Use at least 3 letters.'
const generic = 'Give it a real name. Other Frame owners will browse and search by it.'

test.each([
  ['Sunsets 2024', null],
  ['Закаты', null],
  ['夕焼けの海', null],
  ['  By   the\tsea ', null],
  ['1'.repeat(61), tooLong],
  ['Ab 12', tooFewLetters],
  [null, tooFewLetters],
  ['Untitled', generic],
  ['My Collection 2', generic],
  ['  FAVORITES!! ', generic],
  ['Test-1', generic],
  ['Test1', null],
])('whether a collection can be published under the name %j', (name, verdict) => {
  expect(whyNameCannotBePublished(name)).toBe(verdict)
})

test('lists the missing requirements in the order in which to meet them', () => {
  expect(missingPublishRequirements()).toEqual(['login', 'email', 'images'])
  expect(missingPublishRequirements({ isAuthenticated: true, isEmailVerified: true, imageCount: 6 })).toEqual(
    [],
  )
})
