/**
 * Loaded into the service before everything else (`clockAt` of the fixture), it gives it a clock that the test can set.
 * Timers go on in real time, as they do when a user sets his clock.
 */
const RealDate = Date;
let offsetMs = Number(process.env.CLOCK_OFFSET_MS);

globalThis.Date = class extends RealDate {
  constructor(...given: [number] | []) {
    super(...((given.length === 0 ? [RealDate.now() + offsetMs] : given) as [number]));
  }
  static override now(): number {
    return RealDate.now() + offsetMs;
  }
} as DateConstructor;

process.on("message", (message: { clockOffsetMs?: number }) => {
  offsetMs = message.clockOffsetMs ?? offsetMs;
});
// The agents keep the machine's clock.
delete process.env.NODE_OPTIONS;
delete process.env.CLOCK_OFFSET_MS;
