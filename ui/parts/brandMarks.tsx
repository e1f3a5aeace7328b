/*
 * Provides simplified logos as icon components that share one 24 by 24 drawing area. `mark` wraps
 * a drawing in an SVG that is as large as the surrounding text and filled with its colour, and
 * `rotatedCopies` builds the drawings that repeat one shape around the centre. A drawing that
 * consists of lines must switch off the inherited fill or use paths without an area.
 */
import type { ComponentProps, ReactNode } from 'react'

type MarkProps = Omit<ComponentProps<'svg'>, 'ref'>

/** Creates an icon component with the simplified logo of another company. */
const mark = (drawing: ReactNode) =>
  function Mark(props: MarkProps) {
    // The props come after the defaults, so a caller can replace the size, the fill or
    // `aria-hidden`.
    return (
      <svg viewBox="0 0 24 24" width="1em" height="1em" fill="currentColor" aria-hidden {...props}>
        {drawing}
      </svg>
    )
  }

/**
 * Turns the copies about the centre (12, 12) in equal steps: with a count of 12, copy 3 is rotated
 * by 3 × 360 / 12 = 90 degrees.
 */
const rotatedCopies = (count: number, drawing: ReactNode) =>
  Array.from({ length: count }, (_, i) => (
    <g key={i} transform={`rotate(${(i * 360) / count} 12 12)`}>
      {drawing}
    </g>
  ))

export const GoogleMark = mark(
  <g fill="none" strokeWidth="4">
    <path stroke="#ea4335" d="M5.1 8A8 8 0 0 1 17.7 6.3" />
    <path stroke="#fbbc05" d="M5.1 16a8 8 0 0 1 0-8" />
    <path stroke="#34a853" d="M17.1 18.1A8 8 0 0 1 5.1 16" />
    <path stroke="#4285f4" d="M12 12h8a8 8 0 0 1-2.9 6.1" />
  </g>,
)

export const AppleMark = mark(
  <path d="M15.9 2c.1 1.4-.4 2.6-1.2 3.5-.8 1-2 1.6-3.1 1.5-.2-1.3.4-2.6 1.2-3.5.8-.9 2.1-1.5 3.1-1.500ZM19.7 17.200c-.6 1.3-.9 1.9-1.6 3-1 1.5-2.3 1.8-3.3 1.3-.9-.4-1.7-.6-2.6-.6s-1.8.2-2.7.6c-1 .4-2 .1-3-1.2-2.9-3.7-3.7-9.5-.6-12 1.6-1.3 3.5-1.1 4.8-.5.9.4 1.8.4 2.7 0 1.6-.7 4.3-.9 6 1.5-3.3 1.9-2.7 6.6.3 7.900Z" />,
)

/**
 * The line runs from 2.5 to 9.5 units above the centre, so the 12 rays leave a gap in the middle.
 */
export const ClaudeMark = mark(
  <g stroke="currentColor" strokeWidth="1.9" strokeLinecap="round">
    {rotatedCopies(12, <path d="M12 9.500V2.5" />)}
  </g>,
)

export const CursorMark = mark(
  <path
    fillRule="evenodd"
    d="m12 1.5 9.5 5.300v10.400L12 22.500l-9.5-5.300V6.800ZM4.9 8l7.2 4.200V20L19.3 8Z"
  />,
)

export const WindsurfMark = mark(
  <path
    fill="none"
    stroke="currentColor"
    strokeWidth="3.2"
    strokeLinecap="round"
    strokeLinejoin="round"
    d="M2.5 7c3 0 2.5 9 5.5 9s2.5-9 5.5-9 2.5 9 5.5 9c1.5 0 2-1.5 2.5-3"
  />,
)

/**
 * With `evenodd`, the second outline becomes a hole in the square, whichever direction it is drawn
 * in.
 */
export const ZedMark = mark(
  <path
    fillRule="evenodd"
    d="M4 2h16a2 2 0 0 1 2 2v16a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2Zm2.5 4v2.400h7.300L6 16.200V18h11.500v-2.400h-7.300L18 7.800V6Z"
  />,
)

/**
 * Six arms, 60 degrees apart, start at the corners of a hexagon that is drawn once, without
 * rotation.
 */
export const OpenAiMark = mark(
  <g fill="none" stroke="currentColor" strokeWidth="1.7" strokeLinejoin="round">
    {rotatedCopies(6, <path d="M12 8.2 8.7 6.300V5.200a3.7 3.7 0 0 1 6.4-2.600l.9.9" />)}
    <path d="m12 8.2 3.3 1.900v3.800L12 15.800l-3.3-1.900v-3.800Z" />
  </g>,
)

export const VsCodeMark = mark(
  <path
    fillRule="evenodd"
    d="m17 1.8 5 2.400v15.600l-5 2.4-9-8.3-4 3.1-2-1V8l2-1 4 3.100Zm0 5.200L10.8 12l6.2 5ZM4 10v4l2.1-2Z"
  />,
)
