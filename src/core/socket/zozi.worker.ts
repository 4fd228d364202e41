import { yarvWorker } from './yarv-worker'

yarvWorker(self as unknown as Parameters<typeof yarvWorker>[0])
