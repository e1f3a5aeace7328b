/** How far the pointer must move before a press counts as a drag, in pixels. Many people move it while they click. */
export const dragThresholdPx = 10
