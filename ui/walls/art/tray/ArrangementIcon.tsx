import type { Arrangement } from '../wallArt'

const screens = [2, 21, 40]

/** An icon of three TVs. It shows how the arrangement distributes pictures to the TVs. */
export const ArrangementIcon = ({ arrangement }: { arrangement: Arrangement }) => (
  <svg
    viewBox="0 0 56 32"
    width="56"
    height="32"
    fill="none"
    stroke="currentColor"
    strokeWidth={1.4}
    strokeLinecap="round"
    strokeLinejoin="round"
    aria-hidden
  >
    {screens.map((x, index) => {
      const isEmpty = arrangement === 'one' && index !== 1
      return (
        <g key={x} opacity={isEmpty ? 0.4 : 1}>
          <rect x={x} y={7} width={14} height={18} rx={1.5} strokeDasharray={isEmpty ? '2 2.4' : undefined} />
          {arrangement !== 'split' && !isEmpty && <Landscape x={x} />}
        </g>
      )
    })}
    {arrangement === 'split' && (
      <>
        <path d="M2.5 20.5c5-5 9-5 13 -1.5M21.5 20c4-4.5 8.500-7.500 13-5M40.500 17.500c4 3.500 8 4.500 13 1.500" />
        <circle cx={46} cy={11.5} r={1.6} />
      </>
    )}
  </svg>
)

/** A small picture of a hill and the sun. */
const Landscape = ({ x }: { x: number }) => (
  <>
    <path d={`M${x + 0.5} 21c3.500-5 6-5 8-2s3.500 2 5 0.500`} />
    <circle cx={x + 9.8} cy={11.5} r={1.3} />
  </>
)
