import type { FileRequests } from '../src/core/protocol/files'
import type { Handlers, World } from './world'

export interface FilesWorld {}

/** Fills this part of the hospital. */
export function seedFiles(_world: World): void {}

export const filesHandlers = (_world: World): Handlers<FileRequests> => ({})
