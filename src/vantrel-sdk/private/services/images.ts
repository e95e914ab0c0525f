/*
 * Lists container images and, when brands are given, ranks them by how well they suit that
 * hardware. The query becomes a filter for the platform, and the answer is then narrowed here by
 * status and, in "prefer" mode, by brand. Both steps work on the returned page alone, so omitted
 * counts what was dropped from that page while total remains the platform's figure.
 */
import { compactRecord, countOf, listItems } from "../../calls/body.ts";
import { type PageOptions, paged } from "../../calls/paging.ts";
import { at, list, type Read, read, snapshot, text } from "../../calls/snapshot.ts";
import type { Wire } from "../../core/values.ts";
import { PrivateService } from "../service.ts";

const FIELDS = {
  imageId: at<string | undefined>(undefined, "ImageId"),
  name: text("Name"),
  address: text("Address"),
  version: text("Version"),
  source: text("Source"),
  visibility: text("Visibility"),
  status: text("Status"),
  description: text("Description"),
  supportBrands: list({ brand: text("Brand"), brandName: text("BrandName") }, "SupportBrandInfoList"),
};

/** Best first. */
const AFFINITIES = ["matched", "universal", "unlabeled"] as const;
type Affinity = (typeof AFFINITIES)[number];

export type PrivateImage = Read<typeof FIELDS> & { readonly raw: Wire };

interface ImageQuery extends PageOptions {
  visibility?: "official" | "public" | "private" | "project";
  keyword?: string;
  projectId?: string;
  startedAt?: unknown;
  endedAt?: unknown;
  source?: string;
  sourceList?: string[];
  specificName?: string;
  supportBrandList?: string[];
  /** "prefer" ranks images by how well they suit the hardware; "require" leaves that to the platform. */
  brandMatchMode?: "prefer" | "require";
  registryId?: string;
  registryHint?: { workspaceId?: string; logicComputeGroupId?: string };
  publishStatus?: unknown;
  successOnly?: boolean;
}

export class PrivateImagesService extends PrivateService {
  async list(options: ImageQuery = {}) {
    // Blank brands are dropped, so a list holding only spaces counts as no brands and turns
    // ranking off.
    const brands = (options.supportBrandList ?? []).map((brand) => brand.trim()).filter(Boolean);
    const prefers = (options.brandMatchMode ?? "prefer") === "prefer" && brands.length > 0;
    // For ranking, the brands are kept out of the request so that universal and unlabelled images
    // can come back as well. In "require" mode the caller's list is sent as given.
    const filter = this.#filter(prefers ? { ...options, supportBrandList: undefined } : options);
    const answer = await this.api.image.listImages({
      ...paged("privateImages", options),
      ...(Object.keys(filter).length > 0 && { Filter: filter }),
    });
    const all = listItems(answer, ["Items"]).map((raw): PrivateImage => snapshot(read(FIELDS, raw), { raw }));
    // Only an explicit false keeps images that are not ready; leaving the option out filters them.
    const ready = options.successOnly === false ? all : all.filter(isSuccess);
    const total = countOf(answer.TotalCount);
    if (!prefers) return { images: ready, total, omitted: all.length - ready.length };
    // Images for other hardware vanish in flatMap. The sort is stable, so equals keep the
    // platform's order: unlabeled, matched, universal becomes matched, universal, unlabeled.
    const ranked = ready
      .flatMap((image) => {
        const affinity = brandAffinity(image, brands);
        return affinity ? [{ image, affinity }] : [];
      })
      .sort((a, b) => AFFINITIES.indexOf(a.affinity) - AFFINITIES.indexOf(b.affinity));
    // brandAffinities runs parallel to images, index by index. Here omitted covers both the images
    // that are not ready and those for other hardware.
    return {
      images: ranked.map(({ image }) => image),
      total,
      omitted: all.length - ranked.length,
      brandAffinities: ranked.map(({ affinity }) => affinity),
    };
  }

  #filter(options: ImageQuery): Wire {
    const { visibility, source } = options;
    const isOfficial = visibility === "official";
    const { workspaceId, logicComputeGroupId } = this.context;
    // A given hint replaces the context's as a whole, without merging: one holding only a
    // workspace does not pick up the context's compute group.
    const hint = options.registryHint ?? (workspaceId ? { workspaceId, logicComputeGroupId } : undefined);
    // Official images are asked for by source and not by visibility, with an empty SourceList.
    // "project" becomes VISIBILITY_PROJECT, needs a project id and gets the private and public
    // sources. With no visibility, neither source field is set unless the caller gives it.
    return compactRecord({
      Name: options.keyword || undefined,
      Visibility: visibility && !isOfficial ? `VISIBILITY_${visibility.toUpperCase()}` : undefined,
      ProjectId: visibility === "project" ? this.requireScope("projectId", options.projectId) : undefined,
      StartedAt: options.startedAt,
      EndedAt: options.endedAt,
      Source: source ?? (isOfficial ? "SOURCE_OFFICIAL" : undefined),
      SourceList:
        options.sourceList ??
        (isOfficial ? [] : visibility ? ["SOURCE_PRIVATE", "SOURCE_PUBLIC"] : undefined),
      SpecificName: options.specificName,
      SupportBrandList: options.supportBrandList,
      RegistryId: options.registryId,
      RegistryHint:
        hint &&
        compactRecord({ WorkspaceId: hint.workspaceId, LogicComputeGroupId: hint.logicComputeGroupId }),
      PublishStatus: options.publishStatus,
    });
  }
}

/**
 * An empty status passes as ready, so images that come without one are not filtered out.
 */
function isSuccess({ status }: PrivateImage): boolean {
  return status === "" || status === "SUCCESS";
}

/** None: the image is for other hardware. */
function brandAffinity({ supportBrands }: PrivateImage, wanted: readonly string[]): Affinity | undefined {
  if (supportBrands.length === 0) return "unlabeled";
  // Tested before the wanted brands: a single entry with an empty brand makes the image universal
  // even if another entry would match.
  if (supportBrands.some(({ brand }) => brand === "")) return "universal";
  // Compares brand, not brandName, and exactly, so a difference in case makes the image count as
  // being for other hardware.
  return supportBrands.some(({ brand }) => wanted.includes(brand)) ? "matched" : undefined;
}
