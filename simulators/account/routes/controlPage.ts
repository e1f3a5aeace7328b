/*
 * Draws a page of small HTML forms and handles what they post. Each button sends its own name and
 * value, and hidden fields tell which target, person or automation is meant. The handlers change
 * the shared `behaviour`, `sourceFaults` or account state and then redirect to the page, which is
 * drawn anew from those objects. The choice in force is marked with `aria-pressed`, which the
 * page's style shows as a dark button.
 */
import { allowOnlySameOriginWithPagePassword, HttpError, CustomResponse, type RouteCall } from '../routing'
import type { Person } from '../accountState'
import { sourceConditions, faultTargets, type SourceCondition, type FaultTarget } from '../sourceFaults'
import { paintingCountThisMonth, paintingsAMonth, setPaintingCountThisMonth } from './aiArt'
import { titleOfSource } from '../../art/sources'
import { escapeHtml, htmlPage } from '../html'

/**
 * “pictures” is a fault target but not an art source, so it needs a title of its own.
 */
const nameOf = (target: FaultTarget) => (target === 'pictures' ? 'Every picture' : titleOfSource(target))

/**
 * Makes one form per target with a button for each condition. The hidden `place` tells the handler
 * of `/trouble` which target the pressed button belongs to.
 */
const sourceFaultForm = ({ sourceFaults }: RouteCall, place: FaultTarget) => {
  const buttons = sourceConditions.map((condition) => {
    const isNow = sourceFaults.conditionOf(place) === condition
    return `<button name="condition" value="${condition}" aria-pressed="${isNow}">${condition}</button>`
  })
  return `<form method="post" action="/trouble"><b>${nameOf(place)}</b><input type="hidden" name="place" value="${place}">${buttons.join('')}</form>`
}

/**
 * The keys are both the labels of the buttons and the values they send, and the handler looks up
 * the milliseconds by the same key. Renaming one here changes both sides.
 */
const waits = { 'at once': 0, '20 s': 20_000, '5 minutes': 300_000 }
/**
 * `as const` keeps the exact words as types, so that the handler can store a matching word as the
 * outcome.
 */
const outcomes = ['fine', 'refused', 'not saved', 'not offered'] as const
const leftovers = [40, 3, 1, 0]

function paintingForms({ behaviour, state }: RouteCall): string {
  const { takesMs, outcome } = behaviour.painting
  // People without a sign-in provider are left out. What remains is the monthly allowance minus
  // the paintings already counted this month.
  const left = state.people
    .filter(({ providers }) => providers.length > 0)
    .map((person) => ({ person, remaining: paintingsAMonth - paintingCountThisMonth(person) }))
  // Builds one form with a button for each choice. `name` and `more` are inserted as HTML, so
  // callers have to escape text from accounts first, as is done with the email below.
  const form = (
    name: string,
    field: string,
    choices: [value: string | number, isNow: boolean][],
    more = '',
  ) =>
    `<form method="post" action="/painting"><b>${name}</b>${more}${choices
      .map(
        ([value, isNow]) =>
          `<button name="${field}" value="${value}" aria-pressed="${isNow}">${value}</button>`,
      )
      .join('')}</form>`
  return [
    form(
      'Finished',
      'wait',
      Object.entries(waits).map(([name, ms]) => [name, ms === takesMs]),
    ),
    form(
      'What comes of it',
      'outcome',
      outcomes.map((one) => [one, one === outcome]),
    ),
    ...left.map(({ person, remaining }) =>
      form(
        `Left for ${escapeHtml(person.email)}: ${remaining}`,
        'left',
        leftovers.map((count) => [count, count === remaining]),
        `<input type="hidden" name="email" value="${escapeHtml(person.email)}">`,
      ),
    ),
  ].join('')
}

/** Buttons that change a person's automations, as another device of that person could. */
const automationForms = ({ email, automations }: Person) =>
  automations.map(
    ({ id, name, enabled }) =>
      `<form method="post" action="/automations"><b>${escapeHtml(String(name))}</b><input type="hidden" name="email" value="${escapeHtml(email)}"><input type="hidden" name="id" value="${escapeHtml(String(id))}"><button name="do" value="toggle">${enabled === false ? 'Enable' : 'Pause'}</button><button name="do" value="delete">Delete</button></form>`,
  )

/**
 * The page on which people who try out Orvella control the simulated account server. It lists the accounts and the mail
 * that the server would send, and can make searches, pictures and paintings fail.
 */
export const controlPageRoutes = allowOnlySameOriginWithPagePassword({
  'GET /': (call) => {
    const { state } = call
    // Leaves out people without a sign-in provider, as the painting forms do. The automation
    // forms, in contrast, go through all people.
    const people = state.people
      .filter(({ providers }) => providers.length > 0)
      .map(({ email, providers }) => `<li>${escapeHtml(email)} (${providers.join(', ')})`)
    const mails = state.mails.map(
      ({ to, subject, link }) =>
        `<li>To ${escapeHtml(to)}: <a href="${escapeHtml(link)}">${escapeHtml(subject)}</a>`,
    )
    return new CustomResponse({
      body: htmlPage(
        'Simulated account server',
        `<style>form{display:flex;gap:4px;align-items:center}form b{flex:1;font-weight:400}form button{width:auto;margin:0;padding:.3rem .6rem}[aria-pressed=true]{background:#1a1f28;color:#fff}</style>
<h2>Art</h2><p>“sea” finds hundreds of pictures, “sea 12” finds twelve, “nothing” finds none.</p>${faultTargets.map((place) => sourceFaultForm(call, place)).join('')}
<h2>Paintings made with AI</h2>${paintingForms(call)}
<h2>Automations, as on a phone</h2>${state.people.flatMap(automationForms).join('') || '<p>None yet</p>'}
<h2>People</h2><ul>${people.join('')}</ul><h2>Mail</h2><ul>${mails.join('') || '<li>None yet'}</ul>`,
      ),
    })
  },

  'POST /automations': ({ request, state }) => {
    const fields = new URLSearchParams(request.body.toString())
    const person = state.people.find(({ email }) => email === fields.get('email'))
    const automation = person?.automations.find(({ id }) => id === fields.get('id'))
    if (!person || !automation) throw new HttpError(404, 'Automation not found')
    // Only an explicit false counts as paused. An automation without the field is on, so the first
    // toggle pauses it, which agrees with the label on the button.
    if (fields.get('do') === 'toggle') automation.enabled = automation.enabled === false
    else person.automations = person.automations.filter((other) => other !== automation)
    // Status 303 makes the browser fetch the page with GET, so reloading it doesn't send the form
    // again.
    return new CustomResponse({ status: 303, headers: { Location: '/' } })
  },

  'POST /painting': ({ request, state, behaviour }) => {
    const fields = new URLSearchParams(request.body.toString())
    // Each painting form sends just one of the three settings. The others come out as undefined
    // here and are left as they are.
    const wait = waits[fields.get('wait') as keyof typeof waits]
    const outcome = outcomes.find((one) => one === fields.get('outcome'))
    const person = state.people.find(({ email }) => email === fields.get('email'))
    // Compared with undefined because “at once” is 0, which a plain truth test would ignore.
    if (wait !== undefined) behaviour.painting.takesMs = wait
    if (outcome) behaviour.painting.outcome = outcome
    // The form sends how many are left, but the account keeps how many were made. With an
    // allowance of 50, for example, choosing 3 would store 47.
    if (person) setPaintingCountThisMonth(person, paintingsAMonth - Number(fields.get('left')))
    return new CustomResponse({ status: 303, headers: { Location: '/' } })
  },

  'POST /trouble': ({ request, sourceFaults }) => {
    const fields = new URLSearchParams(request.body.toString())
    // The casts only satisfy the compiler. The check below is what turns away missing or unknown
    // values before they reach `setCondition`.
    const [place, condition] = [
      fields.get('place') as FaultTarget,
      fields.get('condition') as SourceCondition,
    ]
    if (!faultTargets.includes(place) || !sourceConditions.includes(condition))
      throw new HttpError(400, 'No such trouble')
    sourceFaults.setCondition(place, condition)
    return new CustomResponse({ status: 303, headers: { Location: '/' } })
  },
})
