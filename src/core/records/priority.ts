/**
 * Grades the urgency of posts, patients and case categories; as text, HIGH sorts before NORMAL.
 */
export type Priority = 'NORMAL' | 'HIGH' | 'URGENT'
