/** Whether the whole screen around an element scrolls, as some screens do in narrow and zoomed windows. */
export function doesScreenScroll(element: Element): boolean {
  const main = element.closest('.main-content')
  // Both heights are rounded.
  return main !== null && main.scrollHeight > main.clientHeight + 1
}
