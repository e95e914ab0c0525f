/*
 * Downloads the log of a job's instances into one local file. The destination is settled first,
 * then the job and its instances are read to check the requested names and to work out a time
 * range, and only then is the log requested and saved. Times in several notations are brought to
 * milliseconds for the arithmetic and the comparison.
 */
import { listItems, textsOf } from "../../calls/body.ts";
import { draftBeside, saveDownload } from "../../core/download.ts";
import { VantrelError } from "../../core/errors.ts";
import type { LocalPathPolicy } from "../../core/local-path-policy.ts";
import { filledText, recordOf } from "../../core/values.ts";
import { configurationError } from "../service.ts";
import { HPC_LOG_SORT_FIELDS } from "./hpc-inspection.ts";
import type { PrivateHpcJob, PrivateHpcJobsService } from "./hpc-jobs.ts";

/** Clocks of machines differ, and a log's first and last lines matter most. */
const LOG_TIME_PADDING_MS = 120_000;

const TEXTS = {
  empty: "HPC 日志下载失败：响应没有正文",
  unwritable: "HPC 日志本地写入失败",
  broken: "HPC 日志下载或本地原子写入失败",
};

export interface LogDownloadOptions {
  instanceNames?: readonly string[];
  startTimestampMs?: string | number;
  endTimestampMs?: string | number;
  sortOrder?: "ascend" | "descend";
}

/** The whole log of a job as one new file. */
export async function downloadHpcLogs(
  service: PrivateHpcJobsService,
  jobId: string,
  path: string,
  policy: LocalPathPolicy,
  options: LogDownloadOptions = {},
): Promise<{ path: string; bytes: number }> {
  // Destination and draft come before the first request, so a path that the policy refuses costs
  // no call to the platform.
  const destination = await policy.requireDestination(path);
  const draft = await draftBeside(policy, destination);
  const job = await service.get(jobId);
  const answer = await service.api.hpc.listJobInstances({ JobId: jobId, PageNumber: 1, PageSize: -1 });
  const own = textsOf(listItems(answer, ["Items"]), "Name");
  const podNames = options.instanceNames ?? own;
  // One foreign name fails the whole download, so the file does not silently lack an instance that
  // was asked for.
  const strangers = podNames.filter((name) => !own.includes(name));
  if (strangers.length > 0)
    throw configurationError(`以下实例不属于 HPC Job ${jobId}：${strangers.join(", ")}`);
  // An explicitly empty instanceNames lands here too, since ?? replaces only a missing list.
  if (podNames.length === 0) throw configurationError(`HPC Job ${jobId} 没有可下载日志的实例`);
  const { start, end } = timeRangeOf(job, options);
  const { sortOrder: sort = "descend" } = options;
  const response = await service.api.log.downloadHpcJobLog({
    page_size: -1,
    filter: { podNames, start_timestamp_ms: start, end_timestamp_ms: end },
    sorter: HPC_LOG_SORT_FIELDS.map((field) => ({ field, sort })),
  });
  const bytes = await saveDownload(response, draft, destination, TEXTS);
  return { path: destination, bytes };
}

/**
 * Bounds given by the caller are returned as they came; derived ones are millisecond strings.
 * Created at 1700000000 seconds, a job gets the start 1699999880000.
 */
function timeRangeOf(job: PrivateHpcJob, options: LogDownloadOptions) {
  const timeline = recordOf(job.raw.Timeline);
  const created = timestampMilliseconds(timeline.CreatedAt ?? job.createdAt);
  if (options.startTimestampMs === undefined && created === undefined)
    throw new VantrelError("INVALID_V2_RESPONSE", "HPC Job 响应缺少日志时间范围");
  // The first time present wins. filledText lets an empty finishedAt give way to stoppedAt, which
  // ?? alone would not do.
  const ended = timestampMilliseconds(
    timeline.ReleasedAt ??
      timeline.FinishedAt ??
      timeline.StoppedAt ??
      filledText(job.finishedAt) ??
      job.stoppedAt,
  );
  // The 0 only satisfies the types: without a start option, a missing creation time has already
  // thrown.
  const start = options.startTimestampMs ?? String((created ?? 0) - LOG_TIME_PADDING_MS);
  // A job with no end time is taken to be still going, so its range runs to the present plus the
  // padding.
  const end = options.endTimestampMs ?? String((ended ?? Date.now()) + LOG_TIME_PADDING_MS);
  // Parsed only to compare the bounds, which may be in different notations; equal bounds are
  // refused too.
  const [from, to] = [timestampMilliseconds(start), timestampMilliseconds(end)];
  if (from === undefined || to === undefined || from >= to)
    throw configurationError("HPC 日志时间范围无效，startTimestampMs 必须早于 endTimestampMs");
  return { start, end };
}

/**
 * Read as milliseconds this is September 2001, and as seconds it is tens of thousands of years
 * ahead, so current times fall clearly on one side.
 */
const FIRST_MILLISECONDS = 1e12;

/** The platform writes times as seconds, as milliseconds or as a date. */
function timestampMilliseconds(value: unknown): number | undefined {
  const text = String(value ?? "").trim();
  if (!text) return undefined;
  const number = Number(text);
  // Numbers are tried before dates, because Date.parse may take a short run of digits for a year.
  // 1700000000 becomes 1700000000000, and a value already in milliseconds stays.
  if (Number.isFinite(number)) return number < FIRST_MILLISECONDS ? number * 1000 : number;
  const date = Date.parse(text);
  return Number.isNaN(date) ? undefined : date;
}
