/*
 * Climbs from the signer's certificate to its issuer, one link per round, until a certificate
 * names itself as issuer, no issuer is at hand, or a link does not hold. Candidates are found by
 * name, and the signature check then decides between those that share one. An algorithm that
 * cannot be checked ends the walk without a result.
 */
#include "pdf_engine/signatures/chain.h"

#include <algorithm>

namespace pdf_editor::sign {

using certstore::Certificate;
using certstore::CertificateSummary;
using certstore::check_issuer;
using certstore::SignatureCheck;

std::optional<ChainResult> walk_chain(const std::vector<Certificate>& certificates,
                                      const Certificate& signer) {
  using enum ChainResult::Kind;
  constexpr int longest = 16;  // two may name each other
  Certificate current = signer;
  for (int steps = 0; steps < longest; ++steps) {
    if (current.is_self_issued()) {
      const SignatureCheck check = check_issuer(current, current);
      if (check == SignatureCheck::Unsupported) return std::nullopt;
      if (check == SignatureCheck::Invalid) return ChainResult{BrokenChain, {}};
      // Equal in the first round only: a self-issued signer never gets past it.
      if (current == signer) return ChainResult{SelfSigned, {}};
      return ChainResult{Root, CertificateSummary::of(current).subject_name};
    }

    // An authority may have several certificates with one name.
    std::optional<Certificate> issuer;
    // The first candidate is taken even when its check fails, so a wrong signature ends as
    // BrokenChain and not as MissingIssuer.
    SignatureCheck best = SignatureCheck::Invalid;
    for (const Certificate& candidate : certificates) {
      if (candidate.subject() != current.issuer() || candidate == current) continue;
      const SignatureCheck check = check_issuer(current, candidate);
      if (!issuer || check > best) issuer = candidate, best = check;
    }
    if (!issuer) return ChainResult{MissingIssuer, certstore::display_text(current.issuer())};
    if (best == SignatureCheck::Unsupported) return std::nullopt;
    // Otherwise the owner of any certificate could issue others in the name of its root.
    if (best == SignatureCheck::Invalid ||
        (!issuer->is_self_issued() && !CertificateSummary::of(*issuer).is_ca))
      return ChainResult{BrokenChain, {}};
    current = *issuer;
  }
  return ChainResult{BrokenChain, {}};
}

}  // namespace pdf_editor::sign
