type Properties<E> = Partial<Omit<E, 'attributes' | 'style' | 'dataset'>> & {
  /** Attributes without a property of the same name, such as "aria-label". */
  attributes?: Record<string, string | undefined>
}

export function createElement<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  { attributes = {}, ...properties }: Properties<HTMLElementTagNameMap[K]> = {},
  ...children: (Node | string | null | undefined | false)[]
): HTMLElementTagNameMap[K] {
  const created = Object.assign(document.createElement(tag), properties)
  for (const [name, value] of Object.entries(attributes)) {
    if (value !== undefined) created.setAttribute(name, value)
  }
  created.append(...children.filter((child) => child instanceof Node || typeof child === 'string'))
  return created
}

/** Creates an icon from an SVG path of 24 × 24 units. It has the colour of the surrounding text. */
export function createIconFromSvgPath(path: string): SVGSVGElement {
  const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  svg.setAttribute('viewBox', '0 0 24 24')
  svg.setAttribute('aria-hidden', 'true')
  const line = document.createElementNS('http://www.w3.org/2000/svg', 'path')
  line.setAttribute('d', path)
  svg.append(line)
  return svg
}
